import { parseTransferQuestion, type TransferQuestion, transferQuestionOf } from '../../../../contract/index.ts';
import { fileNameOfPath } from '../tools/fileNameOfPath.ts';
import { repairedUtf8 } from '../vpn/profileText.ts';

/** A colleague's file that waits for the user's consent. */
export interface QkdReceiveRequest extends TransferQuestion {
  /** Empty while no list names the sender. */
  senderName: string;
  /** The question as it was asked: the answer and its withdrawal go by it. */
  promptText: string;
}

/** A question in words that are not known has its parts between commas, or asks about nothing in particular. */
export function parseQkdReceiveMessage(text: string): TransferQuestion {
  const [sender = '', file = '', ...size] = text.split(',');
  const known = parseTransferQuestion(text);
  return known ?? (size.length > 0 ? transferQuestionOf(sender, file, size.join()) : transferQuestionOf('', '', ''));
}

const NAME_LENGTH = 20;

/** A long name without its middle; its beginning, its end and its kind tell it from others. */
export function shortenFileName(path: string): string {
  const name = fileNameOfPath(path);
  const dot = name.lastIndexOf('.');
  const hasExtension = dot > 0 && dot < name.length - 1;
  const stem = hasExtension ? name.slice(0, dot) : name;
  if (stem.length <= NAME_LENGTH) return name;
  return `${stem.slice(0, NAME_LENGTH - 3)}...${stem.slice(-3)}${hasExtension ? name.slice(dot) : ''}`;
}

/** A path as the backend may spell it. */
export const repairPathText = (path: string): string => repairedUtf8(path.trim().replaceAll('\\\\', '\\'));
