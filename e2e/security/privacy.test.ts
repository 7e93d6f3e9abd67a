import { inject, test } from 'vitest';

import { picture } from '../phone';
import { button, readsAfter, seen, write } from '../talk';
import { twoInChat } from '../twoInChat';

test('somebody hides when they were here, and signs out in the list of devices', async () => {
  const { amal, omar } = await twoInChat();
  await write(amal, 'Are you there?');
  async function hide(what: string): Promise<void> {
    const isSaved = omar.waitForResponse(
      (answer) =>
        answer.request().method() === 'PATCH' &&
        answer.url().includes('/user_settings'),
    );
    await omar
      .getByTestId(`privacy-${what}`)
      .getByRole('button', { name: 'Nobody' })
      .click();
    await isSaved;
  }
  await omar.getByRole('tab', { name: 'Settings' }).click();
  await button(omar, 'Privacy').click();
  await hide('onlineStatus');
  await amal.goto(inject('appUrl'));
  await amal.getByTestId('chat-row').click();
  const lastSeen = seen(amal.getByText(/^last seen/i));
  await lastSeen.waitFor();

  await hide('lastSeen');
  await picture(omar, 'privacy');
  // The open chat looks every half a minute.
  await lastSeen.waitFor({ state: 'detached', timeout: 90_000 });

  await button(omar, 'Go back').click();
  await button(omar, 'Devices').click();
  await button(omar, 'Sign out Browser').click();
  await picture(omar, 'devices');
  await readsAfter(omar, 'Signed out', () => button(omar, 'Sign Out').click());
  await omar.getByTestId('login-phone').waitFor();
});
