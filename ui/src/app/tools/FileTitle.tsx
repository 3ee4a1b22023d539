import { shownName } from '../../../../contract/index.ts';
import { fileTitle } from '../fileNameOfPath.ts';

/** The name of a file or folder, with its whole path as the tooltip. */
export const FileTitle = ({ path }: { path: string }) => <span title={shownName(path)}>{fileTitle(path)}</span>;
