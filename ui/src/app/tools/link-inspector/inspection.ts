/**
 * Inspects a text. The report on the link itself is available first, and the results of slower checks are added later.
 */
import type { LinkTrail, NameAnswer } from '../../../../../contract/index.ts';
import { createStore } from '../../store.ts';
import { inspectLinkText, type LinkReport } from './engine/linkReport.ts';
import type { LinkPlatform } from './engine/path.ts';
import type { PublicSuffixList } from './engine/publicSuffixList.ts';
import { judgeDestinations, withScore } from './judgeDestinations.ts';
import { isOfficialSite, shouldScoreLink, trustPlatform } from './model/modelScore.ts';

export interface LinkInspection {
  /** Increases with every inspection, so that components can reset their state. */
  id: number;
  report: LinkReport | null;
  /** The text contains no link. */
  foundNothing: boolean;
  /** Whether the name of the site exists. Null if this is not checked. */
  lookUp: NameAnswer | 'checking' | null;
  isScoring: boolean;
  /** The URL model's score, from 0 to 1. */
  score: number | null;
  isFollowing: boolean;
  trail: LinkTrail | null;
  /** The report on the last address of the trail. */
  finalReport: LinkReport | null;
}

/** The slow parts of an inspection. The last two are missing without the host. */
interface LinkChecks {
  loadPublicSuffixList(): Promise<PublicSuffixList | null>;
  scoreLink(link: string): Promise<number | null>;
  lookUpLinkHost?: ((host: string) => Promise<NameAnswer>) | undefined;
  followLink?: ((link: string) => Promise<LinkTrail>) | undefined;
}

const NOTHING: Omit<LinkInspection, 'id'> = {
  report: null,
  foundNothing: false,
  lookUp: null,
  isScoring: false,
  score: null,
  isFollowing: false,
  trail: null,
  finalReport: null,
};

export function createLinkInspector(checks: LinkChecks, platform: LinkPlatform) {
  const store = createStore<LinkInspection>({ id: 0, ...NOTHING });
  /** The id of the latest inspection, which may still be waiting for the public suffix list. */
  let latest = 0;
  const update = (change: Partial<LinkInspection>) => store.setState({ ...store.getState(), ...change });
  /** Ignores answers about a link that is no longer shown. */
  const updateOf = (id: number) => (change: Partial<LinkInspection>) => {
    if (store.getState().id === id) update(change);
  };

  /** Returns false if the public suffix list could not be loaded. The previous result then stays. */
  async function inspect(text: string): Promise<boolean> {
    const id = ++latest;
    const publicSuffixList = await checks.loadPublicSuffixList();
    if (id !== latest) return true;
    if (!publicSuffixList) return false;
    const report = inspectLinkText(text, { publicSuffixList, platform });
    store.setState({ id, ...NOTHING, report, foundNothing: !report });
    if (report) {
      void lookUp(report, updateOf(id));
      void score(report, updateOf(id));
    }
    return true;
  }

  async function lookUp(report: LinkReport, tell: typeof update): Promise<void> {
    const host = report.asciiHost ?? report.host;
    if (!report.isWeb || !report.owner || !host || isOfficialSite(report) || !checks.lookUpLinkHost) return;
    tell({ lookUp: 'checking' });
    tell({ lookUp: (await checks.lookUpLinkHost(host).catch(() => null)) ?? 'unknown' });
  }

  async function score(report: LinkReport, tell: typeof update): Promise<void> {
    if (!shouldScoreLink(report) && report.destinations.length === 0) return;
    tell({ isScoring: true });
    const score = shouldScoreLink(report) ? await checks.scoreLink(report.link) : null;
    tell({ report: await judgeDestinations(trustPlatform(report, score), checks.scoreLink), score, isScoring: false });
  }

  return {
    ...store,
    inspect,

    /** Asks the link's server where it leads. */
    async followShortLink(): Promise<void> {
      const { id, report, isFollowing } = store.getState();
      const openable = report?.openable;
      if (!openable || isFollowing || !checks.followLink) return;
      update({ isFollowing: true });
      const answer = await checks.followLink(openable).catch(() => ({ hops: [], incomplete: true }));
      const trail = answer.hops.length > 0 ? answer : { ...answer, hops: [openable] };
      const publicSuffixList = await checks.loadPublicSuffixList();
      const last = publicSuffixList && inspectLinkText(trail.hops.at(-1) ?? '', { publicSuffixList, platform });
      const finalReport = last && (await judgeDestinations(await withScore(last, checks.scoreLink), checks.scoreLink));
      updateOf(id)({ isFollowing: false, trail, finalReport });
    },

    clear(): void {
      store.setState({ id: ++latest, ...NOTHING });
    },
  };
}
