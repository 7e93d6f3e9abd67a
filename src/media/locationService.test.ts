import { beforeEach, expect, test, vi } from 'vitest';

import { carryTo } from '../platform/position.node';
import {
  asPlainPlace,
  locationFromMessage,
  mapsOpenUrl,
  pickCurrentLocation,
} from './locationService';

const HERE = { lat: 33.9, lng: 35.5, label: 'Harbour' };

test.each([
  ['no content', null],
  ['no JSON', 'Harbour'],
  ['null', 'null'],
  ['a longitude beyond the earth', { ...HERE, lng: 1e15 }],
  ['a latitude beyond the pole', { ...HERE, lat: -91 }],
  ['a number as a text', { ...HERE, lat: '33.9' }],
  ['no number', '{"lat":NaN,"lng":35.5,"label":""}'],
  ['no label', { ...HERE, label: undefined }],
])('%s is no place', (_, content) => {
  const text = typeof content === 'object' ? JSON.stringify(content) : content;
  expect(locationFromMessage(content && text)).toBeNull();
});

test('a live place is live until it is passed on', () => {
  const expiresAt = '2027-01-01T00:00:00.000Z';
  const content = JSON.stringify({ ...HERE, live: true, expiresAt });
  expect(locationFromMessage(content)).toEqual({
    ...{ ...HERE, live: true },
    expiresAt,
  });
  expect(asPlainPlace(content)).toBe(JSON.stringify(HERE));
});

beforeEach(() => {
  const query = async () => ({ state: 'granted' });
  vi.stubGlobal('navigator', { permissions: { query } });
});

test.each([
  [['Corniche', 'Beirut', 'Lebanon'], 'Corniche, Beirut'],
  [['Lebanon'], 'Lebanon'],
  [[], '33.90000, 35.50000'],
])('a place named %j is called "%s"', async (names, label) => {
  const position = { latitude: 33.9, longitude: 35.5, accuracy: 9 };
  carryTo({ position, names });
  expect(await pickCurrentLocation()).toMatchObject({
    ok: true,
    payload: { lat: 33.9, lng: 35.5, label },
  });
  carryTo(null);
  expect(await pickCurrentLocation()).toMatchObject({ reason: 'unavailable' });
});

test.each([
  ['Café, Hamra', '(Caf%C3%A9%2C%20Hamra)'],
  ['Port (new) & #3, 5%', '(Port%20%20new%20%20%26%20%233%2C%205%25)'],
  ['الحمرا', '(%D8%A7%D9%84%D8%AD%D9%85%D8%B1%D8%A7)'],
  ['\ud83d()', ''],
])('a maps application gets the point, called "%s"', (label, called) => {
  expect(mapsOpenUrl(33.9, -1e-9, label)).toBe(`geo:33.9,0?q=33.9,0${called}`);
});
