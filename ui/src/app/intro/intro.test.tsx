import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { act } from 'react';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { startLanguages } from '../i18n.ts';
import { IntroductionPager } from './IntroductionPager.tsx';
import { type Direction, dragDirection, FIRST_PAGE, followWheel, NO_GESTURE, turnTo } from './introPager.ts';
import { createIntroPersistence, createIntroStore } from './introStore.ts';

beforeAll(startLanguages);
afterEach(() => {
  cleanup();
  localStorage.clear();
  sessionStorage.clear();
});
const start = () => createIntroStore(createIntroPersistence());

test('the first start shows all steps, the next start only the launch animation, and a reload nothing', () => {
  const store = start();
  expect(store.getState()).toEqual({
    launching: true,
    showsIntroduction: true,
    showsPrivacyNotice: false,
    dismissedTips: [],
  });
  store.finishLaunch();
  store.completeIntroduction();
  expect(store.getState()).toMatchObject({ showsIntroduction: false, showsPrivacyNotice: true });
  expect(store.showsTip('home')).toBe(false);
  store.closePrivacyNotice();
  expect(store.showsTip('home')).toBe(true);
  expect(store.showsTip('files')).toBe(false);

  expect(start().isCovering()).toBe(false);
  sessionStorage.clear();
  expect(start().getState()).toMatchObject({ launching: true, showsIntroduction: false, showsPrivacyNotice: false });
});

test('replaying the introduction does not show the privacy notice again', () => {
  const store = start();
  store.completeIntroduction();
  store.closePrivacyNotice();
  store.replayIntroduction();
  store.completeIntroduction();
  expect(store.getState().showsPrivacyNotice).toBe(false);
});

test('dismissed tips are stored sorted and without duplicates; invalid data is ignored', () => {
  const store = start();
  for (const page of ['network', 'home', 'network']) store.dismissTip(page);
  expect(localStorage.getItem('orvex.tips.dismissed.v1')).toBe('["home","network"]');
  localStorage.setItem('orvex.tips.dismissed.v1', '["home",3,"home"]');
  expect(start().getState().dismissedTips).toEqual(['home']);
  for (const nonsense of ['{"home":1}', 'home']) {
    localStorage.setItem('orvex.tips.dismissed.v1', nonsense);
    expect(start().getState().dismissedTips).toEqual([]);
  }
});

test('one gesture turns one page', () => {
  const move = (deltaX: number, deltaY = 0, deltaMode = 0) => ({ deltaX, deltaY, deltaMode });
  const swipe = [30, 30, 400].reduce((gesture, x) => followWheel(gesture, move(x), 500), NO_GESTURE);
  expect(swipe).toEqual({ travel: 60, fired: true });
  expect(followWheel(NO_GESTURE, move(30, 30), 500)).toBe(NO_GESTURE);
  expect(followWheel(NO_GESTURE, move(-3, 0, 1), 500)).toEqual({ travel: -48, fired: true });
  expect([dragDirection(-50, 10), dragDirection(50, 10), dragDirection(50, -60), dragDirection(40, 0)]).toEqual<
    (Direction | null)[]
  >(['forward', 'back', null, null]);
});

test('at most two pages are shown while pages are turned quickly', () => {
  const quick = turnTo(turnTo(FIRST_PAGE, 1, 3), 2, 3);
  expect(quick).toEqual({ page: 2, leaving: { page: 1, turn: 1 }, direction: 'forward', turn: 2 });
  expect(turnTo(quick, 3, 3)).toBe(quick);
});

test.each([
  ['ltr', 'ArrowRight', 'ArrowLeft'],
  ['rtl', 'ArrowLeft', 'ArrowRight'],
])('in a %s window, %s shows the next page, and only the button closes the introduction', (dir, on, back) => {
  document.documentElement.dir = dir;
  const onFinish = vi.fn();
  render(<IntroductionPager onFinish={onFinish} />);
  const press = (key: string) => act(() => fireEvent.keyDown(window, { key }));
  const page = () => screen.getByRole('img', { name: /^Page/ }).getAttribute('aria-label');
  for (const key of [on, on, on]) press(key);
  expect(page()).toBe('Page 3 of 3');
  expect(onFinish).not.toHaveBeenCalled();
  press(back);
  expect(page()).toBe('Page 2 of 3');
  press(on);
  fireEvent.click(screen.getByRole('button', { name: 'Get started' }));
  expect(onFinish).toHaveBeenCalledOnce();
  document.documentElement.dir = 'ltr';
});
