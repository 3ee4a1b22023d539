import type { PresenceState } from '../kit/dialog/presence.ts';
import { IntroductionPager } from './IntroductionPager.tsx';
import { introStore } from './introStore.ts';
import { PrivacyNotice } from './PrivacyNotice.tsx';

interface FirstStepsProps {
  introduction: PresenceState;
  notice: PresenceState;
}

/** The introduction, with the privacy notice below it. */
export const FirstSteps = ({ introduction, notice }: FirstStepsProps) => (
  <>
    {notice !== 'gone' && (
      <PrivacyNotice
        presence={notice}
        active={introduction === 'gone' || introduction === 'leaving'}
        onClose={introStore.closePrivacyNotice}
      />
    )}
    {introduction !== 'gone' && (
      <IntroductionPager presence={introduction} onFinish={introStore.completeIntroduction} />
    )}
  </>
);
