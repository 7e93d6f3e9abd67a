/*
 * Checks what the notifications of a phone say and what clicking or answering them does. For
 * messages, setHidden makes the page believe that nobody looks, another phone writes, and trayOf
 * is polled until titles, texts and buttons fit. For reminders, the page is closed and another
 * opened whose clock runs ahead. press sends its click straight to the service worker, so it works
 * without a page too. What setHidden changes lives in the document, so it has to be called again
 * after a load.
 */
import { randomUUID } from 'node:crypto';

import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';

import { chats } from '../../src/i18n/ar/chats';
import { settings } from '../../src/i18n/ar/settings';
import { done } from '../../test/people';
import { clientOf } from '../clientOf';
import { picture } from '../phone';
import { openPhoneOf, signUp } from '../signUp';
import {
  button,
  choose,
  findByUsername,
  readsAfter,
  seen,
  write,
} from '../talk';
import { openToldPhone, press, setHidden, trayOf } from './tray';

/** Finds somebody by number, and calls them by this name from then on. */
async function saveContact(page: Page, phone: string, name: string) {
  await button(page, 'New chat').click();
  await button(page, 'Find friends from your contacts').click();
  await page.getByTestId('find-friends-allow').click();
  await page.getByRole('textbox').fill(`${name} ${phone}`);
  await button(page, 'Allow').click();
  await button(page, `Message ${name}`).click();
}

const message = (page: Page, text: string | RegExp) =>
  page.getByRole('article', { name: text });

test('messages are read, answered and opened in their notifications', async () => {
  const [{ page: amal, phone }, { page: omar }] = await Promise.all([
    openPhoneOf('Amal Haddad'),
    openToldPhone('Omar Darwish'),
  ]);
  await saveContact(omar, phone, 'My sister');
  await write(omar, 'Hello');
  await amal.getByTestId('chat-row').click();
  await omar.goto(inject('appUrl'));
  // One poll serves the whole test: each matcher called on it asks for the tray again until the
  // list fits or the time is up.
  const tray = expect.poll(() => trayOf(omar));
  const from = (text: string) => ['My sister', text, 'Reply'];

  await setHidden(omar, true);
  await write(amal, 'When are you coming?');
  await tray.toEqual([from('When are you coming?')]);

  const requests: string[] = [];
  omar.on('request', (request) => requests.push(request.postData() ?? ''));
  // The answer is given while nothing can be sent. The notification has to go all the same, and
  // the text has to reach her once the connection is back.
  await omar.context().setOffline(true);
  await press(omar, 'When are you coming?', 'At nine');
  await tray.toEqual([]);
  await omar.context().setOffline(false);
  await message(amal, 'At nine').waitFor();
  // She has the answer by now, so the list holds whatever his page sent until then. No body may
  // contain the words as they were typed.
  expect(requests.join()).not.toContain('At nine');

  await write(amal, 'Which boat?');
  await tray.toEqual([from('Which boat?')]);
  await press(omar, 'Which boat?');
  await setHidden(omar, false);
  await message(omar, 'Which boat?').waitFor();
  // count doesn't wait, so it stands after the wait for the other message. An answer that was kept
  // while offline and then sent must not appear twice.
  expect(await message(omar, 'At nine').count()).toBe(1);

  await setHidden(omar, true);
  // Seven messages came: slice(2) leaves 'three' to 'seven' with a notification each, and the
  // first two are only counted, as 7 - 5 = 2. The line that counts them has no button and is the
  // last in the tray.
  const words = ['One', 'two', 'three', 'four', 'five', 'six', 'seven'];
  for (const word of words) await write(amal, word);
  await tray.toEqual([
    ...words.slice(2).map(from),
    ['My sister', '+2 more messages'],
  ]);
  await setHidden(omar, false);
  await tray.toEqual([]);

  // She closes the application before it could ask for the push.
  await setHidden(omar, true);
  // The handler neither answers the request nor passes it on, so it hangs until her page is
  // closed. Waiting for 'Delivered' before that makes sure that the message itself has left her
  // phone.
  await amal.route('**/functions/v1/push-notify', () => undefined);
  await write(amal, 'See you');
  await message(amal, /See you.*Delivered/).waitFor();
  await amal.close();
  await tray.toEqual([from('See you')]);

  // The worker belongs to the context, which outlives the page, so press still finds it. The page
  // opened afterwards loads only the start address and must show the message without a click on
  // any row.
  await omar.close();
  await press(omar, 'See you');
  const reopened = await omar.context().newPage();
  await reopened.goto(inject('appUrl'));
  await message(reopened, 'See you').waitFor();
});

test('muted chats stay silent, and of locked ones nobody reads anything', async () => {
  const [{ page: huda, username }, { page: karim }, { page: lina }] =
    await Promise.all([
      openToldPhone('Huda Salem', { dark: true }),
      openPhoneOf('Karim Aziz'),
      openPhoneOf('Lina Khoury'),
    ]);
  await huda.goto(`${inject('appUrl')}/settings/language`);
  await huda.getByTestId('language-ar').click();
  await huda.locator('html[dir=rtl]').waitFor();
  await huda.goto(inject('appUrl'));
  const tray = expect.poll(() => trayOf(huda));
  const row = (name: string) =>
    seen(huda.getByTestId('chat-row').filter({ hasText: name }));
  const { newMessage } = chats.notification;
  const { reply } = settings.notificationButtons;

  await setHidden(huda, true);
  for (const friend of [karim, lina]) {
    await findByUsername(friend, username, 'Huda Salem');
    await write(friend, 'أين أنت؟');
    // In Karim's turn this waits for his notification before Lina writes, which settles the order
    // of the exact list below.
    await tray.toContainEqual([expect.any(String), 'أين أنت؟', reply]);
  }
  await tray.toEqual([
    ['Karim Aziz', 'أين أنت؟', reply],
    ['Lina Khoury', 'أين أنت؟', reply],
  ]);
  await setHidden(huda, false);
  // The rows change places first, and a finger would meet the other one.
  await huda.waitForTimeout(1_500);
  await choose(row('Karim'), chats.chatMenu.mute);
  await choose(row('Lina'), chats.chatMenu.lock);
  await button(huda, 'تأكيد').click();
  await row('Lina').waitFor({ state: 'detached' });

  await setHidden(huda, true);
  await write(karim, 'Muted');
  await write(lina, 'Locked');
  // The exact list proves both rules: the muted message is missing, and the locked one tells
  // neither the name, nor the text, nor offers a reply.
  await tray.toEqual([['Wendral', newMessage]]);

  await setHidden(huda, false);
  await readsAfter(huda, chats.chatList.unmuted, () =>
    choose(row('Karim'), chats.chatMenu.unmute),
  );
  await huda.goto(`${inject('appUrl')}/settings/notifications`);
  await huda.getByTestId('notifications-preview').click();
  // The load of the settings has brought a new document, which counts as visible again. Without
  // the preview the name and the reply button stay, and only the text gives way to the general
  // words.
  await setHidden(huda, true);
  await write(karim, 'Unseen');
  await tray.toEqual([['Karim Aziz', newMessage, reply]]);
});

test('a worker that never answers holds up only what it was asked for', async () => {
  const [{ page: amal }, { page: omar, username }] = await Promise.all([
    openPhoneOf('Amal Haddad'),
    openToldPhone('Omar Darwish'),
  ]);
  await findByUsername(amal, username, 'Omar Darwish');
  await setHidden(omar, true);
  // Not awaited here, since it resolves only when the page asks its worker something, and that
  // needs the message written below.
  const isAsked = omar.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const { prototype } = ServiceWorker;
        const { postMessage } = prototype;
        prototype.postMessage = function (...asked: unknown[]) {
          // It also tells what it shows.
          if (!asked[0]) return Reflect.apply(postMessage, this, asked);
          // This one question is swallowed, so no answer can ever come. The real method is back
          // before the test hears of it, so whatever the page asks next gets through.
          prototype.postMessage = postMessage;
          resolve();
        };
      }),
  );
  await write(amal, 'Hello');
  await isAsked;
  await write(amal, 'Are you there?');
  await expect
    .poll(() => trayOf(omar))
    .toEqual([['Amal Haddad', 'Are you there?', 'Reply']]);
});

test('each account of a phone is told until it signs out', async () => {
  const [{ page: amal }, { page: omar, username }] = await Promise.all([
    openPhoneOf('Amal Haddad'),
    openToldPhone('Omar Darwish'),
  ]);
  const tray = expect.poll(() => trayOf(omar));
  await findByUsername(amal, username, 'Omar Darwish');
  await write(amal, 'Hello');
  await omar.getByTestId('chat-row').waitFor();
  await omar.getByRole('tab', { name: 'Settings' }).click();
  await button(omar, 'Accounts').click();
  await omar.getByTestId('accounts-add').click();
  const other = await signUp(omar, 'Omar at work');

  await setHidden(omar, true);
  await write(amal, 'Dinner?');
  // The second account is open now, so the title names the account that is meant, and the text and
  // the reply button are left out.
  await tray.toContainEqual(['Amal Haddad · Omar Darwish', 'New message']);
  await press(omar, 'New message');
  await message(omar, 'Dinner?').waitFor();

  // The click has brought the first account back, so it is this one that signs out, and 'Omar at
  // work' remains.
  await omar.goto(`${inject('appUrl')}/settings`);
  await omar.getByTestId('settings-sign-out').click();
  await omar
    .getByRole('dialog')
    .getByRole('button', { name: 'Sign Out' })
    .click();
  await omar.getByText('Omar at work').waitFor();
  await setHidden(omar, true);
  await write(amal, 'Are you there?');
  await amal.goto(inject('appUrl'));
  await findByUsername(amal, other.username, 'Omar at work');
  await write(amal, 'Have you seen Omar?');
  // Of the last two messages only the one to the remaining account may appear. With a single
  // account left, the title no longer names it.
  await tray.toEqual([['Amal Haddad', 'Have you seen Omar?', 'Reply']]);
});

test('somebody is reminded of a message although the page was closed at that time', async () => {
  const [{ page: amal }, { page: omar, username }] = await Promise.all([
    openPhoneOf('Amal Haddad'),
    openToldPhone('Omar Darwish'),
  ]);
  await findByUsername(amal, username, 'Omar Darwish');
  await write(amal, 'Bring the lamp');
  await omar.getByTestId('chat-row').click();
  await choose(message(omar, 'Bring the lamp'), 'Remind me');
  await button(omar, 'In 1 hour').waitFor();
  await picture(omar, 'notifications-remind');
  await readsAfter(omar, 'Reminder set for', () =>
    button(omar, 'In 20 minutes').click(),
  );
  await omar.close();

  const reopened = await omar.context().newPage();
  await reopened.addInitScript(() => {
    const { now } = Date;
    // 1,260,000 ms are 21 minutes, one more than the 20 chosen above. The real function is kept in
    // now, since calling Date.now in here would call itself without end.
    Date.now = () => now() + 1_260_000;
  });
  await reopened.goto(inject('appUrl'));
  const reminder = ['⏰ Reminder · Amal Haddad', 'Bring the lamp'];
  const tray = expect.poll(() => trayOf(reopened));
  await tray.toEqual([reminder]);
  await reopened.evaluate(() => {
    // new Date() never went through the replaced Date.now, so this brings the real time back.
    // Loading the page again would not, as the init script would run once more.
    Date.now = () => new Date().getTime();
  });
  // Whoever reads the chat wants to be reminded all the same.
  await reopened.getByTestId('chat-row').click();
  await message(reopened, 'Bring the lamp').waitFor();
  await button(reopened, 'Go back').click();
  await tray.toEqual([reminder]);
  await press(reopened, 'Bring the lamp');
  await message(reopened, 'Bring the lamp').waitFor();
  await tray.toEqual([]);
});

test('a task reminds its owner while the page is closed or another account open', async () => {
  const { page } = await openToldPhone('Omar Darwish');
  const { client, id } = await clientOf(page);
  const give = async (title: string, minutes: number) => {
    const now = new Date().toISOString();
    const due_at = new Date(Date.now() + minutes * 60_000).toISOString();
    // The task goes straight to the server, so the page has to learn of it from there before it
    // can plan a reminder.
    await done(
      client.from('todos').insert({
        ...{ id: randomUUID(), title, due_at, owner_id: id, assignee_id: id },
        ...{ created_at: now, updated_at: now },
      }),
    );
    // Runs in the page, where nothing of this test can be reached, so the title comes in as an
    // argument. The page may be closed only after the reminder is in its storage.
    const isKept = (words: string) =>
      Object.entries(localStorage).some(
        ([key, value]) => /scheduled/.test(key) && value.includes(words),
      );
    await page.waitForFunction(isKept, title);
  };
  await give('Paint the boat', 20);
  await give('Call the plumber', 60);
  await page.close();

  // Opens a page in the same context, so the storage is kept. The minutes count from the real time
  // and not from the page before: 21 passes the task due in 20, and 61 also the one due in 60.
  const openAfter = async (minutes: number) => {
    const later = await page.context().newPage();
    await later.addInitScript((ms) => {
      const { now } = Date;
      Date.now = () => now() + ms;
    }, minutes * 60_000);
    await later.goto(inject('appUrl'));
    return later;
  };
  const reopened = await openAfter(21);
  await expect
    .poll(() => trayOf(reopened))
    .toEqual([['✅ To-Do', 'Paint the boat']]);
  await reopened.getByRole('tab', { name: 'Settings' }).click();
  await button(reopened, 'Accounts').click();
  await reopened.getByTestId('accounts-add').click();
  await signUp(reopened, 'Omar at work');
  await reopened.close();

  const atWork = await openAfter(61);
  // The first reminder may still lie in the tray, so the list need only contain the second. It
  // belongs to the account that is not open at the moment, and the click must lead to its task.
  await expect
    .poll(() => trayOf(atWork))
    .toContainEqual(['✅ To-Do', 'Call the plumber']);
  await atWork.evaluate(() => {
    Date.now = () => new Date().getTime();
  });
  await press(atWork, 'Call the plumber');
  await atWork.getByRole('checkbox', { name: /Call the plumber/ }).waitFor();
});
