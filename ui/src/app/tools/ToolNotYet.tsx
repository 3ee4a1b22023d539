import { useTranslation } from 'react-i18next';
import { NotYet } from '../kit/NotYet.tsx';
import { TkHeader, TkTool } from '../kit/tool/Frame.tsx';
import { findTool, type ToolScreenProps, toolDisplayName } from './toolRegistry.ts';

/** The screen of a tool that has still to be built, in the tool's own frame. */
export default function ToolNotYet({ widgetId, onBack }: ToolScreenProps) {
  const { t } = useTranslation();
  const tool = findTool(widgetId);
  if (!tool) return null;
  const notYet = <NotYet name={toolDisplayName(t, tool)} />;
  return tool.ownHeader ? <TkTool header={<TkHeader onBack={onBack} />}>{notYet}</TkTool> : notYet;
}
