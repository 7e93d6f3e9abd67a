import { expect, test } from 'vitest';

import { getAvatarGradient } from './avatarColors';
import {
  ACCENT_OPTIONS,
  applyAccent,
  canopyGradient,
  darkTheme,
  lightTheme,
  readTickOnGround,
} from './themes';

test('every accent keeps the read mark visible on the own bubble', () => {
  const coral = ACCENT_OPTIONS.filter(({ key }) => {
    const light = applyAccent(lightTheme, key, 'light');
    const dark = applyAccent(darkTheme, key, 'dark');
    expect(dark.readTick).toBe(light.readTick);
    expect(dark.bubbleOutgoing).toBe(light.bubbleOutgoing);
    return light.readTick === '#FF7A59';
  });
  expect(coral.map(({ key }) => key)).toEqual([
    'ovu',
    'indigo',
    'violet',
    'slate',
  ]);
});

test('outside its bubble the read mark is white with no accent', () => {
  const marks = ACCENT_OPTIONS.map(({ key, light, dark }) => {
    const onLight = readTickOnGround(applyAccent(lightTheme, key, 'light'));
    const onDark = readTickOnGround(applyAccent(darkTheme, key, 'dark'));
    expect([light, '#FF7A59']).toContain(onLight);
    expect([dark, '#FF7A59']).toContain(onDark);
    return onLight;
  });
  expect(marks.filter((mark) => mark === '#FF7A59')).toHaveLength(4);
});

test('an accent recolours the brand in either theme and nothing else', () => {
  expect(applyAccent(lightTheme, 'ovu', 'light')).toEqual({
    ...lightTheme,
    accent: '#3A36DB',
  });
  expect(applyAccent(darkTheme, 'teal', 'dark')).toEqual({
    ...darkTheme,
    brand: '#2DD4BF',
    brandPressed: '#0D9488',
    accent: '#2DD4BF',
    bubbleOutgoing: '#0D9488',
    readTick: '#FFFFFF',
  });
  expect(applyAccent(darkTheme, 'none such', 'dark')).toBe(darkTheme);
});

test('the gradient header follows theme and accent', () => {
  const gradients = [
    canopyGradient(applyAccent(lightTheme, 'ovu', 'light')),
    canopyGradient(applyAccent(darkTheme, 'ovu', 'dark')),
    canopyGradient(applyAccent(lightTheme, 'amber', 'light')),
  ];
  expect(gradients).toEqual([
    ['#2E2BB1', '#3A36DB', '#5652E0'],
    ['#18174C', '#1F1D68', '#252383'],
    ['#A35B14', '#D97706', '#DE8A29'],
  ]);
});

test('a name always gets the same colours, however its hash overflows', () => {
  const first = getAvatarGradient('');
  expect(getAvatarGradient()).toBe(first);
  expect(getAvatarGradient('a')).toEqual(['#38BDF8', '#0A7EA4']);
  expect(getAvatarGradient('abc')).toEqual(['#3DD68C', '#0B7A45']);
  // Hashes to the lowest 32-bit number.
  expect(getAvatarGradient('polygenelubricants')).toBe(first);
});
