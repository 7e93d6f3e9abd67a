import type { Database } from 'libsql';
import type { CDPSession, Page } from 'playwright-core';

import { sodium } from '../src/platform/sodium.web';
import { serveBeside } from './bare/serveBeside';
import { addYearsOfUse, sealMessages } from './longUse';
import { openPhone } from './phone';
import { editDatabase } from './phoneDatabase';
import { openPhoneOnDisk } from './phoneOnDisk';
import { signUp } from './signUp';
import { button, write } from './talk';

/** A phone of some years ago, beside the machine that measures. */
const SLOWER = 4;
const CHATS = 1_000;
const MESSAGES = 100_000;

export const pause = (ms: number) =>
  new Promise((resolve) => setTimeout(resolve, ms));

/** The application seals them at its next start, and the bare one has no vault. */
const keepPlainKeys = (database: Database) =>
  database.exec(`CREATE TABLE plain_keys AS SELECT * FROM local_session_keys
    WHERE session_key NOT LIKE 'lk1:%'`);

export type PhoneInUse = {
  page: Page;
  /** Where the page is the bare application, with the same data. */
  bareUrl: string;
  /** Omar Nasser's phone, with the chat open. */
  friend: Page;
  devtools: CDPSession;
  slowDown: () => Promise<unknown>;
  speedUp: () => Promise<unknown>;
  close: () => void;
};

/**
 * A phone to measure, after years of use. `watch` runs in its page before the
 * application; `withFriend`: how many of the messages are with Omar Nasser.
 */
export async function openPhoneInUse({
  watch,
  withFriend = 0,
}: {
  watch: string | (() => void);
  withFriend?: number;
}): Promise<PhoneInUse> {
  const application = await serveBeside();
  const address = application.url;
  const page = await openPhoneOnDisk(address);
  const { page: friend } = await openPhone({ address });
  // Another measure may have left somebody of the same name.
  const { username } = await signUp(page, 'Amal Haddad');
  await signUp(friend, 'Omar Nasser');
  await friend.goto(`${address}/directory`);
  await friend.getByRole('searchbox').fill(`@${username}`);
  await button(friend, 'Message Amal Haddad').click();
  await write(friend, 'Hello');
  await page.getByText('Hello').waitFor();

  await page.addInitScript(watch);
  await sodium.ready;
  await editDatabase(page, (database) => {
    const { id, peerId } = database
      .prepare(
        'SELECT conversation_id AS id, sender_id AS peerId FROM messages',
      )
      .get() as { id: string; peerId: string };
    addYearsOfUse(database, {
      chats: CHATS,
      messages: MESSAGES,
      longChat: { id, peerId, messages: withFriend },
    });
    sealMessages(database);
    keepPlainKeys(database);
  });
  await page.getByTestId('chat-row').first().waitFor();
  await pause(5_000);
  const devtools = await page.context().newCDPSession(page);
  const setSpeed = (rate: number) =>
    devtools.send('Emulation.setCPUThrottlingRate', { rate });
  return {
    page,
    bareUrl: `${address}/bare.html`,
    friend,
    devtools,
    slowDown: () => setSpeed(SLOWER),
    speedUp: () => setSpeed(1),
    close: () => application.close(),
  };
}
