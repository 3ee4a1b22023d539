import { useTranslation } from 'react-i18next';
import { BackIcon } from '../kit/icons.ts';
import { classNames } from '../kit/tones.ts';
import { TkIconButton } from '../kit/tool/Buttons.tsx';
import { TkEmblem } from '../kit/tool/Emblem.tsx';
import { TkGate } from '../kit/tool/Frame.tsx';
import { ToolContext, type ToolGate, type ToolScreenProps } from '../kit/tool/ToolContext.ts';
import { type ToolRegistryEntry, toolSummary } from './toolRegistry.ts';

interface ToolScreenFrameProps extends Required<Omit<ToolScreenProps, 'widgetId'>> {
  tool: ToolRegistryEntry;
  name: string;
  gate: ToolGate | null;
}

/** An open tool inside the tools page. */
export function ToolScreen({ tool, name, gate, ...navigation }: ToolScreenFrameProps) {
  const { t } = useTranslation();
  const { id, Icon, Component } = tool;
  const screen = <Component widgetId={id} {...navigation} />;
  // The assistant has its own layout.
  if (!tool.ownHeader) {
    return (
      <div className={`tools-page tools-page--tool tools-page--${id}`}>
        <BackToTools className="tools-page__back tools-page__back--floating" onClick={navigation.onBack} />
        <TkGate gate={gate}>{screen}</TkGate>
      </div>
    );
  }
  const summary = toolSummary(t, tool);
  return (
    <div className={classNames('tools-screen', `tools-screen--${id}`, 'app-fade-in')}>
      <aside className="tools-screen__info">
        <BackToTools className="tools-screen__back" onClick={navigation.onBack} />
        <div className="tools-screen__about">
          <TkEmblem Icon={Icon} />
          <h2 className="tools-screen__name">{name}</h2>
          <p className="tools-screen__summary">{summary}</p>
        </div>
      </aside>
      <div className="tools-screen__tool">
        <ToolContext value={{ placement: 'app', tool: { id, name, summary, Icon }, windowControls: null, gate }}>
          {screen}
        </ToolContext>
      </div>
    </div>
  );
}

function BackToTools({ className, onClick }: { className: string; onClick: () => void }) {
  const { t } = useTranslation();
  return <TkIconButton className={className} icon={BackIcon} label={t('tools.back')} onClick={onClick} />;
}
