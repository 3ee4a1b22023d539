/*
 * Runs whole inspections with the real rules, while the tests supply the answers of the slow
 * checks. A test inspects a link, answers the waiting checks in an order of its choice, then
 * compares the verdict and the order of the findings. Answers are queued by kind of check, not by
 * link, so after two inspections the first answer belongs to the earlier link.
 */
import { describe, expect, test } from 'vitest';
import type { LinkTrail, NameAnswer } from '../../../../../contract/index.ts';
import { parsePublicSuffixList } from './engine/publicSuffixList.ts';
import { createLinkInspector } from './inspection.ts';
import { isRisky, judgeInspection } from './verdict.ts';

/**
 * Entries before the marker are ordinary suffixes, so paypal.evil.example belongs to evil.example.
 * The entry after it makes jane.github.io a customer's site on a platform.
 */
const list = parsePublicSuffixList('example\ncom\nly\n// ===BEGIN PRIVATE DOMAINS===\ngithub.io');

/** Creates an inspector whose checks wait until the test answers them, the oldest one first. */
function openInspector() {
  const asked: string[] = [];
  // The parameter type never lets resolvers for different kinds of answers share one map, so
  // answer() has to cast.
  const waiting = new Map<string, ((answer: never) => void)[]>();
  const check =
    <Answer>(name: string) =>
    (about = '') => {
      asked.push(`${name} ${about}`.trim());
      return new Promise<Answer>((resolve) => {
        waiting.set(name, [...(waiting.get(name) ?? []), resolve]);
      });
    };
  const inspector = createLinkInspector(
    {
      loadPublicSuffixList: async () => list,
      scoreLink: check<number | null>('score'),
      lookUpLinkHost: check<NameAnswer>('look up'),
      followLink: check<LinkTrail>('follow'),
    },
    'linux',
  );
  // The timer fires after the pending promise callbacks, so the state has taken in an answer
  // before the test reads it.
  const settle = () => new Promise((done) => setTimeout(done));
  return {
    ...inspector,
    asked,
    async inspect(text: string) {
      await inspector.inspect(text);
      await settle();
    },
    answer(name: 'score' | 'look up' | 'follow', answer: unknown) {
      // If nothing is waiting, the answer is dropped without an error. The cases in which no score
      // is asked for rely on this.
      waiting.get(name)?.shift()?.(answer as never);
      return settle();
    },
    /** The verdict or "checking", followed by the ids of the findings. */
    shown() {
      const { verdict, isChecking, findings } = judgeInspection(inspector.getState());
      return [isChecking ? 'checking' : verdict, ...findings.map(({ id }) => id)].join(' ');
    },
  };
}

test("a good verdict waits for all checks, and the model's finding is placed according to its concern", async () => {
  const { inspect, answer, shown, asked } = openInspector();
  await inspect('http://shop.example.com/');
  // Both checks are called before either waits for an answer, the look-up first.
  expect(asked).toEqual(['look up shop.example.com', 'score http://shop.example.com/']);
  expect(shown()).toBe('checking http');
  await answer('look up', 'found');
  expect(shown()).toBe('checking http');
  await answer('score', 0.5);
  expect(shown()).toBe('notice http modelScore');

  await inspect('https://shop.example.com/');
  // A score of 0.9 is a notice, which puts modelScore above https. The 0.5 before was only info.
  await answer('score', 0.9);
  await answer('look up', 'missing');
  expect(shown()).toBe('warning siteMissing modelScore https');
});

test('a warning is shown before the checks have finished', async () => {
  const { inspect, shown, getState } = openInspector();
  await inspect('https://paypal.evil.example');
  // No check is answered here. The rules alone are enough for this verdict.
  expect(shown()).toBe('danger brand https');
  expect(isRisky(getState())).toBe(true);
});

describe('only the useful checks are made', () => {
  // An official site and a mail link get neither check. printer.local has no owner, so it is not
  // looked up, but its host is enough for a score.
  test.each([
    ['https://www.paypal.com/', 'info brand https modelSkipped', []],
    ['mailto:jane@shop.example', 'info mailto', []],
    ['https://printer.local/', 'notice local https modelScore', ['score https://printer.local/']],
  ])('%s', async (link, verdict, checks) => {
    const { inspect, answer, shown, asked } = openInspector();
    await inspect(link);
    await answer('score', 0.1);
    expect([shown(), asked]).toEqual([verdict, checks]);
  });
});

// Only scores below 0.1 lower the platform finding to info, so 0.05 does and 0.2 does not. On a
// free host the finding stays a notice even at 0.05.
test.each([
  ['https://jane.github.io/', 0.05, 'info platform https modelScore'],
  ['https://jane.github.io/', 0.2, 'notice platform https modelScore'],
  ['https://jane.weebly.com/', 0.05, 'notice platform https modelScore'],
])(
  'a site on a platform is trusted if the model sees an ordinary one, but not on free hosts: %s %s',
  async (link, score, result) => {
    const { inspect, answer, shown } = openInspector();
    await inspect(link);
    await answer('look up', 'found');
    await answer('score', score);
    expect(shown()).toBe(result);
  },
);

describe('a link that passes the user on is judged by where it leads', () => {
  test.each([
    ['shop.example.com', 0.1, 'info', 'info'],
    ['shop.example.com', 0.9, 'notice', 'notice'],
    ['shop.example.com', null, 'notice', 'info'],
    ['www.netflix.com', null, 'info', 'info'],
    ['paypal.evil.example', 0.1, 'danger', 'danger'],
  ])('%s, score %s', async (host, score, verdict, destination) => {
    const { inspect, answer, getState } = openInspector();
    await inspect(`https://www.google.com/url?q=https://${host}/`);
    await answer('score', score);
    expect(judgeInspection(getState()).verdict).toBe(verdict);
    expect(getState().report?.destinations[0]?.verdict).toBe(destination);
  });

  test.each([
    [[0.1, 0.1], 'info', 'shop.example'],
    [[0.1, null], 'notice', 'shop.example'],
    [[null, 0.99], 'warning', 'other.example'],
  ])('to one of two sites with the scores %j', async (scores, verdict, worst) => {
    const { inspect, answer, getState } = openInspector();
    await inspect('https://www.google.com/url?x=https://shop.example&q=https://other.example');
    // Both sites are asked about at once, and the scores go to x first, then to q. One missing
    // score is enough for a notice.
    for (const score of scores) await answer('score', score);
    expect(judgeInspection(getState()).verdict).toBe(verdict);
    // The worst site comes first.
    expect(getState().report?.destinations[0]?.owner).toBe(worst);
  });

  test('through several sites', async () => {
    const { inspect, answer, shown } = openInspector();
    const newsletter = `https://news.example.com/?to=${encodeURIComponent('https://shop.example/')}`;
    await inspect(`https://www.google.com/url?q=${encodeURIComponent(newsletter)}`);
    // Both inner addresses are destinations of the outer link, so two scores are awaited. Once
    // both are harmless, passesOn drops to info and moves behind brand.
    expect(shown()).toBe('checking passesOn brand https modelSkipped');
    await answer('score', 0.1);
    await answer('score', 0.1);
    expect(shown()).toBe('info brand passesOn https modelSkipped');
  });
});

test('answers about a link that is no longer shown are ignored', async () => {
  const { inspect, followShortLink, clear, answer, shown, getState } = openInspector();
  await inspect('https://bit.ly/1');
  void followShortLink();
  await inspect('https://shop.example.com/');
  // This answer and the next go to the older questions about bit.ly. Those about shop.example.com
  // stay open, hence "checking" below.
  await answer('look up', 'missing');
  await answer('score', 0.99);
  // The model does not have to judge this site, so nothing else delays the trail.
  await answer('follow', { hops: ['https://bit.ly/1', 'https://www.paypal.com/'], incomplete: false });
  expect(shown()).toBe('checking https');
  expect(getState()).toMatchObject({ trail: null, isFollowing: false });
  // Clearing takes a new id, so the remaining answers no longer match the state.
  clear();
  await answer('look up', 'missing');
  await answer('score', 0.99);
  expect(getState()).toMatchObject({ report: null, lookUp: null, score: null });
});

describe('following a short link', () => {
  test.each([
    ['https://paypal.evil.example/', 0.1, 'danger'],
    ['https://evil.example/', 0.99, 'warning'],
  ])('the verdict includes the last address: %s, score %d', async (last, score, verdict) => {
    const { inspect, followShortLink, answer, getState } = openInspector();
    await inspect('https://bit.ly/1');
    // The short link's own score must be answered first, or it would take the one meant for the
    // last address.
    await answer('score', 0.1);
    void followShortLink();
    await answer('follow', { hops: ['https://bit.ly/1', last], incomplete: false });
    await answer('score', score);
    expect(getState().finalReport?.owner).toBe('evil.example');
    expect(judgeInspection(getState()).verdict).toBe(verdict);
  });

  test('if a link cannot be followed, its trail only contains the link itself', async () => {
    const { inspect, followShortLink, answer, getState } = openInspector();
    await inspect('https://bit.ly/1');
    void followShortLink();
    await answer('follow', { hops: [], incomplete: true });
    // The link itself is now also the last address and is scored again. The trail is stored only
    // after that second score.
    await answer('score', 0.1);
    await answer('score', 0.1);
    expect(getState().trail).toEqual({ hops: ['https://bit.ly/1'], incomplete: true });
  });
});

test('without the public suffix list, an inspection fails and the previous result stays', async () => {
  // The first inspection gets the list, the second gets null and returns before it changes the
  // state.
  const lists = [list, null];
  const { inspect, getState } = createLinkInspector(
    { loadPublicSuffixList: async () => lists.shift() ?? null, scoreLink: async () => null },
    'linux',
  );
  expect(await inspect('https://shop.example')).toBe(true);
  expect(await inspect('https://other.example')).toBe(false);
  expect(getState()).toMatchObject({ report: { host: 'shop.example' }, isScoring: false });
});
