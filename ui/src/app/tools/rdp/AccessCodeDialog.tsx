import { useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { RdpPeer } from '../../../../../contract/endpoints/remoteSessions.ts';
import { ModalAbout } from '../../kit/dialog/ModalAbout.tsx';
import { ModalButton, ModalDialog } from '../../kit/dialog/ModalDialog.tsx';
import { KeyIcon } from '../../kit/icons.ts';
import { TkField, TkForm } from '../../kit/tool/Field.tsx';
import { useStore } from '../../store.ts';
import { peerName, type RemoteDesktop } from './remoteDesktop.ts';

/** Asks for the code that gives access to an unattended computer. */
export function AccessCodeDialog({ desktop, peer }: { desktop: RemoteDesktop; peer: RdpPeer }) {
  const { t } = useTranslation();
  const error = useStore(desktop, ({ codeError }) => codeError);
  const [code, setCode] = useState('');
  const form = useId();
  const submit = () => {
    if (!code) return;
    desktop.closeCode();
    void desktop.request(peer, code);
  };
  return (
    <ModalDialog
      place="anywhere"
      title={t('widgets.content.rdp.accessCodeTitle', { name: peerName(peer) })}
      closeLabel={t('widgets.content.rdp.close')}
      onClose={desktop.closeCode}
      actions={
        <>
          <ModalButton onClick={desktop.closeCode}>{t('widgets.content.rdp.cancelRequest')}</ModalButton>
          <ModalButton variant="primary" type="submit" form={form} disabled={!code}>
            {t('widgets.content.rdp.accessCodeConnect')}
          </ModalButton>
        </>
      }
    >
      <ModalAbout icon={KeyIcon} kicker={t('widgets.content.rdp.unattendedLabel')}>
        {t('widgets.content.rdp.accessCodeNote')}
      </ModalAbout>
      <TkForm id={form} onSubmit={submit}>
        <TkField
          autoFocus
          type="password"
          label={t('widgets.content.rdp.accessCodePlaceholder')}
          error={error}
          value={code}
          onChange={({ target }) => setCode(target.value)}
        />
      </TkForm>
    </ModalDialog>
  );
}
