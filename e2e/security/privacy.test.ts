import type { Page } from 'playwright-core';
import { inject, test } from 'vitest';

import { openPhone, picture } from '../phone';
import { signUp } from '../signUp';
import { button, seen, write } from '../talk';
import { twoInChat } from '../twoInChat';

async function openSettings(page: Page, row: string): Promise<void> {
  await page.getByRole('tab', { name: 'Settings' }).click();
  await button(page, row).click();
}

test('others no longer see when somebody was here who hides it', async () => {
  const { amal, omar } = await twoInChat();
  async function hide(what: string): Promise<void> {
    const nobody = omar
      .getByTestId(`privacy-${what}`)
      .getByRole('button', { name: 'Nobody' });
    const isSaved = omar.waitForResponse(
      (answer) =>
        answer.request().method() === 'PATCH' &&
        answer.url().includes('/user_settings'),
    );
    await nobody.click();
    await isSaved;
  }
  await write(amal, 'Are you there?');
  await openSettings(omar, 'Privacy');
  await hide('onlineStatus');
  await amal.goto(inject('appUrl'));
  await amal.getByTestId('chat-row').click();
  const lastSeen = seen(amal.getByText(/^last seen/i));
  await lastSeen.waitFor();
  await picture(omar, 'privacy');

  await hide('lastSeen');
  // The open chat looks every half a minute.
  await lastSeen.waitFor({ state: 'detached', timeout: 90_000 });
});

test('a device that is removed is out, and so is this phone', async () => {
  const { page, context } = await openPhone();
  await signUp(page, 'Huda Karam');
  const computer = await context.newPage();
  await computer.goto(`${inject('backendUrl')}/local/computer`);
  const link = await computer
    .getByRole('link', { name: 'Open the link' })
    .getAttribute('href');
  const { search } = new URL(link ?? '');
  await page.goto(new URL(`/weblink${search}`, inject('appUrl')).href);
  await button(page, 'Sign in').click();
  await computer.getByText('Newest texts').waitFor();

  await page.goto(inject('appUrl'));
  await openSettings(page, 'Devices');
  await button(page, 'Remove Computer').click();
  await picture(page, 'devices');
  await button(page, 'Remove').click();
  await computer.getByText('This computer was removed').waitFor();
  await button(page, 'Remove Computer').waitFor({ state: 'detached' });

  await button(page, 'Sign out Browser').click();
  await button(page, 'Sign Out').click();
  await page.getByText('Signed out').waitFor();
  await page.getByTestId('login-phone').waitFor();
});
