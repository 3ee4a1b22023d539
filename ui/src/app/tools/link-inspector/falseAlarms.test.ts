import { expect, test } from 'vitest';
import scams from '../../../../../dev/url-scorer/pages/scams.txt?raw';
import services from '../../../../../dev/url-scorer/pages/services.txt?raw';
import sites from '../../../../../dev/url-scorer/pages/sites.txt?raw';
import listText from '../../../../assets/public_suffix_list.dat?raw';
import { type Concern, concernRank } from '../findings/findings.ts';
import { inspectLinkText } from './engine/linkReport.ts';
import { parsePublicSuffixList } from './engine/publicSuffixList.ts';
import { judgeDestinations } from './judgeDestinations.ts';
import { trustPlatform } from './model/modelScore.ts';

const publicSuffixList = parsePublicSuffixList(listText);

/** Fills the gaps in the patterns of addresses. The others get a word, which the rules treat alike. */
const EXAMPLES: Record<string, string> = {
  back: 'https%3A%2F%2Fwww.example.org%2Fcallback',
  email: 'maria%40example.org',
  hex: '9f86d081884c7d659a2feaa0c55ad015',
  id: 'aZ3kvQ9uTb',
  num: '48213',
  site: 'example.org',
};
const linkOf = (pattern: string) => `https://${pattern.replace(/\{(\w+)\}/g, (_, gap) => EXAMPLES[gap] ?? 'calendar')}`;

/** Judges addresses by the rules alone, as if the model found them harmless. */
const judge = (patterns: string) =>
  Promise.all(
    patterns
      .trim()
      .split('\n')
      .map(async (pattern) => {
        const link = linkOf(pattern);
        const report = inspectLinkText(link, { publicSuffixList, platform: 'linux' });
        const judged = report && (await judgeDestinations(trustPlatform(report, 0), async () => 0));
        return { link, rank: concernRank(judged?.verdict) };
      }),
  );

/** Expects the share of links with this verdict or a worse one, in percent. A failure lists them. */
function expectShare(judged: Awaited<ReturnType<typeof judge>>, concern: Concern) {
  const found = judged.filter(({ rank }) => rank >= concernRank(concern));
  return expect((found.length / judged.length) * 100, found.map(({ link }) => link).join('\n'));
}

test('few ordinary pages look suspicious, and most addresses that are made for scams do', async () => {
  const ordinary = await judge(services + sites);
  expectShare(ordinary, 'notice').toBeLessThan(0.5);
  expectShare(ordinary, 'warning').toBeLessThan(0.05);
  expectShare(await judge(scams), 'notice').toBeGreaterThan(60);
});
