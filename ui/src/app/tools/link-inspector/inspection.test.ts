import { describe, expect, test } from 'vitest';
import type { LinkTrail, NameAnswer } from '../../../../../contract/index.ts';
import { parsePublicSuffixList } from './engine/publicSuffixList.ts';
import { createLinkInspector } from './inspection.ts';
import { isRisky, judgeInspection } from './verdict.ts';

const list = parsePublicSuffixList('example\ncom\nly');

/** An inspector whose checks answer when the test says so, the oldest first. */
function openInspector() {
  const asked: string[] = [];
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
  const settle = () => new Promise((done) => setTimeout(done));
  return {
    ...inspector,
    asked,
    answer(name: 'score' | 'look up' | 'follow', answer: unknown) {
      waiting.get(name)?.shift()?.(answer as never);
      return settle();
    },
    /** The verdict, or that it is still open, and what it rests on. */
    shown() {
      const { verdict, isChecking, findings } = judgeInspection(inspector.getState());
      return [isChecking ? 'checking' : verdict, ...findings.map(({ id }) => id)].join(' ');
    },
  };
}

test('the verdict waits for the checks, and the model takes its place by what it says', async () => {
  const { inspect, answer, shown, asked } = openInspector();
  await inspect('http://shop.example.com/');
  expect(asked).toEqual(['look up shop.example.com', 'score http://shop.example.com/']);
  expect(shown()).toBe('checking http');
  await answer('look up', 'found');
  expect(shown()).toBe('checking http');
  await answer('score', 0.5);
  expect(shown()).toBe('notice http modelScore');

  await inspect('https://shop.example.com/');
  await answer('score', 0.9);
  await answer('look up', 'missing');
  expect(shown()).toBe('warning siteMissing modelScore https');
});

test('a warning does not wait', async () => {
  const { inspect, shown, getState } = openInspector();
  await inspect('https://paypal.evil.example');
  expect(shown()).toBe('danger brand https');
  expect(isRisky(getState())).toBe(true);
});

describe('no check is asked about', () => {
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

test('answers about a link that is no longer shown go unheard', async () => {
  const { inspect, follow, clear, answer, shown, getState } = openInspector();
  await inspect('https://bit.ly/1');
  void follow();
  await inspect('https://shop.example.com/');
  await answer('look up', 'missing');
  await answer('score', 0.99);
  await answer('follow', { hops: ['https://bit.ly/1', 'https://evil.example/'], incomplete: false });
  expect(shown()).toBe('checking https');
  expect(getState()).toMatchObject({ trail: null, isFollowing: false });
  clear();
  await answer('look up', 'missing');
  await answer('score', 0.99);
  expect(getState()).toMatchObject({ report: null, lookUp: null, score: null });
});

describe('following a short link', () => {
  test('the last address counts for the verdict', async () => {
    const { inspect, follow, answer, getState } = openInspector();
    await inspect('https://bit.ly/1');
    void follow();
    await answer('follow', { hops: ['https://bit.ly/1', 'https://paypal.evil.example/'], incomplete: false });
    expect(getState().finalReport?.owner).toBe('evil.example');
    expect(judgeInspection(getState()).verdict).toBe('danger');
  });

  test('a link that cannot be followed leads as far as itself', async () => {
    const { inspect, follow, answer, getState } = openInspector();
    await inspect('https://bit.ly/1');
    void follow();
    await answer('follow', { hops: [], incomplete: true });
    expect(getState().trail).toEqual({ hops: ['https://bit.ly/1'], incomplete: true });
  });
});

test('without its rules it says so, and keeps what it showed', async () => {
  const lists = [list, null];
  const { inspect, getState } = createLinkInspector(
    { loadPublicSuffixList: async () => lists.shift() ?? null, scoreLink: async () => null },
    'linux',
  );
  expect(await inspect('https://shop.example')).toBe(true);
  expect(await inspect('https://other.example')).toBe(false);
  expect(getState()).toMatchObject({ report: { host: 'shop.example' }, isScoring: false });
});
