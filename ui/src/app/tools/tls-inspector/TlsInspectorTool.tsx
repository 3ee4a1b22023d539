import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useFocusAfterWork } from '../../kit/cursor.ts';
import { BadgeIcon, GlobeIcon } from '../../kit/icons.ts';
import { TkButton } from '../../kit/tool/Buttons.tsx';
import { TkHeader, TkTool } from '../../kit/tool/Frame.tsx';
import { TkNotice } from '../../kit/tool/Messages.tsx';
import type { ToolScreenProps } from '../../kit/tool/ToolContext.ts';
import { useStore } from '../../store.ts';
import { PrivacyLine } from '../findings/PrivacyLine.tsx';
import { SiteField } from '../findings/SiteField.tsx';
import { tlsHandOff } from '../handOff.ts';
import { CertificateResult } from './CertificateResult.tsx';
import { createTlsInspector } from './inspection.ts';
import { TlsExplainers } from './TlsExplainers.tsx';

/** Shows the certificate that a site answers with, and what to make of it. */
export default function TlsInspectorTool({ onBack }: ToolScreenProps) {
  const { t } = useTranslation();
  const [inspector] = useState(() => createTlsInspector(globalThis.desktopBridge?.inspectTls));
  const { id, isBusy, report, failure } = useStore(inspector);
  const [text, setText] = useState('');
  const field = useRef<HTMLInputElement>(null);
  useFocusAfterWork(isBusy);

  const clear = () => {
    setText('');
    inspector.clear();
    field.current?.focus();
  };

  const pending = tlsHandOff.usePending();
  const takePending = useEffectEvent(() => {
    if (!pending) return;
    tlsHandOff.take(pending.id);
    if (text) return;
    setText(pending.value);
    void inspector.inspect(pending.value);
  });
  useEffect(() => {
    if (pending) takePending();
  }, [pending]);

  return (
    <TkTool className="tls-tool" header={<TkHeader onBack={onBack} />}>
      <SiteField
        ref={field}
        Icon={GlobeIcon}
        label={t('tls.input.placeholder')}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onSubmit={() => void inspector.inspect(text)}
        onClear={!isBusy && (text || report || failure) ? clear : undefined}
      >
        <TkButton type="submit" variant="primary" icon={BadgeIcon} busy={isBusy} disabled={!text.trim()}>
          {isBusy ? t('tls.input.connecting') : t('tls.input.check')}
        </TkButton>
      </SiteField>
      {report && <CertificateResult key={id} report={report} />}
      {failure && <TkNotice key={id}>{t(`tls.failures.${failure}`)}</TkNotice>}
      {!report && !failure && <TlsExplainers />}
      <PrivacyLine>{t('tls.privacy')}</PrivacyLine>
    </TkTool>
  );
}
