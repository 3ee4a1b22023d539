/** Remembers what the user has seen of the launch animation, the introduction, the privacy notice and the tips. */
import { isNavPage } from '../routes.ts';
import { type KeyValueStorage, localStore, readJson, sessionStore } from '../storage.ts';
import { createStore, type Readable, useStore } from '../store.ts';

interface IntroState {
  launching: boolean;
  showsIntroduction: boolean;
  showsPrivacyNotice: boolean;
  /** Pages, sorted. */
  dismissedTips: readonly string[];
}

interface IntroPersistence {
  introCompleted: boolean;
  privacyNoticeSeen: boolean;
  /** Stored until the client ends, so that a reloaded page does not repeat the animation. */
  launchPlayed: boolean;
  dismissedTips: readonly string[];
}

const TIPS_KEY = 'orvex.tips.dismissed.v1';

export function createIntroPersistence(local = localStore, session = sessionStore): IntroPersistence {
  const flags = {
    introCompleted: flag(local, 'orvex.intro.completed.v1'),
    privacyNoticeSeen: flag(local, 'orvex.privacyNotice.seen.v2'),
    launchPlayed: flag(session, 'orvex.launch.played.v1'),
    dismissedTips: {
      get: () => onlyTexts(readJson(local, TIPS_KEY)),
      set: (pages: readonly string[]) => local.write(TIPS_KEY, JSON.stringify(pages)),
    },
  };
  return Object.defineProperties({}, flags) as IntroPersistence;
}

const flag = (storage: KeyValueStorage, key: string) => ({
  get: () => storage.read(key) === 'true',
  set: (value: boolean) => storage.write(key, String(value)),
});

const onlyTexts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];

const sorted = (pages: readonly string[]): string[] => [...new Set(pages)].sort();

interface IntroStore extends Readable<IntroState> {
  /** Whether the animation, the introduction or the notice covers the pages. */
  isCovering(state?: IntroState): boolean;
  finishLaunch(): void;
  completeIntroduction(): void;
  replayIntroduction(): void;
  closePrivacyNotice(): void;
  showsTip(page: string, state?: IntroState): boolean;
  dismissTip(page: string): void;
  resetTips(): void;
}

export function createIntroStore(seen: IntroPersistence): IntroStore {
  const store = createStore<IntroState>({
    launching: !seen.launchPlayed,
    showsIntroduction: !seen.introCompleted,
    showsPrivacyNotice: seen.introCompleted && !seen.privacyNoticeSeen,
    dismissedTips: sorted(seen.dismissedTips),
  });
  const change = (changes: Partial<IntroState>) => store.setState({ ...store.getState(), ...changes });
  const setTips = (dismissedTips: string[]) => {
    seen.dismissedTips = dismissedTips;
    change({ dismissedTips });
  };
  const isCovering = (state = store.getState()) =>
    state.launching || state.showsIntroduction || state.showsPrivacyNotice;

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    isCovering,
    finishLaunch() {
      seen.launchPlayed = true;
      if (store.getState().launching) change({ launching: false });
    },
    completeIntroduction() {
      seen.introCompleted = true;
      const showsPrivacyNotice = store.getState().showsPrivacyNotice || !seen.privacyNoticeSeen;
      change({ showsIntroduction: false, showsPrivacyNotice });
    },
    replayIntroduction: () => change({ showsIntroduction: true }),
    closePrivacyNotice() {
      seen.privacyNoticeSeen = true;
      change({ showsPrivacyNotice: false });
    },
    showsTip: (page, state = store.getState()) =>
      isNavPage(page) && !state.dismissedTips.includes(page) && !isCovering(state),
    dismissTip(page) {
      const { dismissedTips } = store.getState();
      if (!dismissedTips.includes(page)) setTips(sorted([...dismissedTips, page]));
    },
    resetTips: () => setTips([]),
  };
}

export const introStore = createIntroStore(createIntroPersistence());
export const useIntroState = (): IntroState => useStore(introStore);
