import { use } from 'react';
import { useTranslation } from 'react-i18next';
import { NotYet } from '../kit/NotYet.tsx';
import { TkHeader, TkTool } from '../kit/tool/Frame.tsx';
import { ToolContext, type ToolScreenProps } from '../kit/tool/ToolContext.ts';

/** The screen of a tool that has still to be built, in the tool's own frame. */
export default function ToolNotYet({ widgetId, onBack }: ToolScreenProps) {
  const { t } = useTranslation();
  const { tool } = use(ToolContext);
  const notYet = <NotYet name={t(`tools.names.${widgetId}`)} />;
  return tool ? <TkTool header={<TkHeader onBack={onBack} />}>{notYet}</TkTool> : notYet;
}
