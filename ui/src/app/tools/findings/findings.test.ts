import { expect, test } from 'vitest';
import { InfoIcon } from '../../kit/icons.ts';
import { findingIcon } from './findingIcon.ts';
import { type Concern, concernRank, highestConcern, makeFinding, sortFindings } from './findings.ts';

test('the highest concern is found, and unknown ones are ignored', () => {
  expect(highestConcern('info', 'danger', 'warning')).toBe('danger');
  expect(highestConcern('reassuring')).toBe('reassuring');
  expect(highestConcern()).toBe('info');
  expect(highestConcern('severe', undefined)).toBe('info');
  expect([concernRank('danger'), concernRank('severe'), concernRank(null)]).toEqual([4, -1, -1]);
});

test('dangerous findings are shown first, and reassuring ones before plain information', () => {
  const made: Concern[] = ['info', 'reassuring', 'danger', 'info', 'notice'];
  const findings = made.map((concern, at) =>
    makeFinding(`rule${at}`, concern, 'lock', 'links.findings.https.title', 'links.findings.https.detail'),
  );
  expect(sortFindings(findings).map(({ id }) => id)).toEqual(['rule2', 'rule4', 'rule1', 'rule0', 'rule3']);
});

test('an unknown icon is replaced with the information icon', () => {
  expect(findingIcon('toString')).toBe(InfoIcon);
  expect(findingIcon('lock')).not.toBe(InfoIcon);
});
