import { useTranslation } from 'react-i18next';
import { ModalDialog } from '../kit/dialog/ModalDialog.tsx';
import { ExternalIcon, ForwardIcon } from '../kit/icons.ts';
import { UiDisc } from '../kit/page/Marks.tsx';
import { tintedToneClass } from '../kit/tones.ts';
import { TkButton } from '../kit/tool/Buttons.tsx';
import { CHECK_ICONS, resultLook, securityActionLabel } from './checkLook.ts';
import { type CheckId, isUnweightedCheck, type SecurityCheckAction, securityCheckAction } from './checks.ts';
import type { SecurityCheckResult } from './report.ts';
import { securityResultText } from './resultText.ts';
import { useSystemSettingsTarget } from './systemSettings.ts';

interface SecurityCheckDetailProps {
  id: CheckId;
  result: SecurityCheckResult | null;
  onClose: () => void;
  onAction: (action: SecurityCheckAction) => void;
}

/** What a check has found, why it matters, and how to fix it. */
export function SecurityCheckDetail({ id, result, onClose, onAction }: SecurityCheckDetailProps) {
  const { t, i18n } = useTranslation();
  const known = securityCheckAction(id);
  const settings = useSystemSettingsTarget(known?.kind === 'settings' ? known.target : '');
  const action = known?.kind === 'settings' && !settings.available ? null : known;
  const isPending = result?.status === 'warning' && result.detail.key === 'malwarePending';
  const { tone, glows } = resultLook(result);
  return (
    <ModalDialog
      layerClassName="hs-modal"
      className="hs-modal__card hs-detail"
      backdropClassName="hs-modal__scrim"
      closeLabel={t('common.close')}
      onClose={onClose}
      title={
        <span className="hs-detail__head">
          <UiDisc icon={CHECK_ICONS[id]} tone={tone} glows={glows} size={44} />
          {t(`security.checks.${id}.title`)}
        </span>
      }
    >
      <p className={tintedToneClass(tone)}>{securityResultText(t, i18n.language, result)}</p>
      <section>
        <h3>{t('security.detail.why')}</h3>
        <p>{t(`security.checks.${id}.why`)}</p>
      </section>
      <section>
        <h3>{t('security.detail.fix')}</h3>
        <p>{t(`security.checks.${id}.fix`)}</p>
      </section>
      {isUnweightedCheck(id) && <p className="hs-detail__note">{t('security.sections.infoNote')}</p>}
      {action && (
        <TkButton variant="primary" onClick={() => onAction(action)}>
          {securityActionLabel(t, action, isPending)}
          {action.kind === 'settings' ? <ExternalIcon /> : <ForwardIcon />}
        </TkButton>
      )}
    </ModalDialog>
  );
}
