import { expect, test } from 'vitest';

import { newPhone, type Phone } from '../../test/phone';

/** The choices as the application finds them when it starts. */
const start = (phone: Phone) =>
  phone.start(async () => {
    const store = await import('./appearanceStore');
    const { secureStore } = await import('../platform/secureStore');
    store.loadStoredAppearance(store.APPEARANCE_KEY);
    store.loadStoredAccent();
    store.loadStoredChatTextSize();
    return { choices: store.useAppearanceStore.getState(), secureStore };
  });

test('theme, accent and chat text size hold after a restart', async () => {
  const phone = newPhone('appearance');
  const { choices } = await start(phone);
  choices.setAppearance('dark');
  choices.setAccentKey('indigo');
  choices.setChatTextSize('xlarge');
  expect((await start(phone)).choices).toMatchObject({
    appearance: 'dark',
    accentKey: 'indigo',
    chatTextSize: 'xlarge',
  });
});

test('a choice that does not exist gives the default', async () => {
  const phone = newPhone('odd appearance');
  const { secureStore } = await start(phone);
  await secureStore.setItemAsync('ovu.appearance.theme', 'Dark');
  await secureStore.setItemAsync('ovu.appearance.chatTextSize', 'huge');
  await secureStore.setItemAsync('ovu.appearance.accent', '');
  expect((await start(phone)).choices).toMatchObject({
    appearance: 'system',
    accentKey: 'ovu',
    chatTextSize: 'medium',
  });
});
