import { expect, test, vi } from 'vitest';

import { systemNavigationBar } from '../platform/navigationBar';
import {
  pushNavigationBarOverride,
  setBaseNavigationBar,
} from './navigationBar';

vi.mock('expo-router', () => ({}));
vi.mock('expo-router/react-navigation', () => ({}));

test('the newest screen in front decides, the theme beneath them all', () => {
  const set = vi.spyOn(systemNavigationBar, 'setDarkButtons');
  const dark = () => set.mock.lastCall?.[0];

  const removeCall = pushNavigationBarOverride(false);
  const removeSignIn = pushNavigationBarOverride(true);
  removeCall();
  expect(dark()).toBe(true);
  setBaseNavigationBar(false);
  expect(dark()).toBe(true);
  removeSignIn();
  expect(dark()).toBe(false);
  removeCall();
  expect(dark()).toBe(false);
});
