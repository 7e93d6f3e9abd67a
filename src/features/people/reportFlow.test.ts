import { expect, test, vi } from 'vitest';

import { sql } from '../../../backend/sql';
import { ownServer } from '../../../test/ownServer';
import { done, refused, signUp } from '../../../test/people';
import { newPhone } from '../../../test/phone';
import { newNumber, signIn } from '../../../test/signIn';

const { database, url } = await ownServer();

async function reporter() {
  const phone = newPhone('reporter', { backendUrl: url });
  const app = await phone.start(async () => ({
    ...(await import('./reportFlow')),
    ...(await import('../../services/authStore')),
    ...(await import('../../services/supabase')),
    ...(await import('../../store/dialogs')),
    ...(await import('../../store/toasts')),
  }));
  await app.useAuthStore.getState().initialize();
  const id = await signIn(app.supabase, newNumber(), url);

  /** Answers what is asked next, and tells how it was asked. */
  async function answer(choice: string) {
    const dialog = await vi.waitUntil(
      () => app.useDialogStore.getState().queue[0],
    );
    const button = dialog.buttons.find(({ text }) => text === choice);
    if (!button) throw new Error(`${dialog.title}: nothing says ${choice}`);
    app.pressAlertButton(dialog, button);
    return dialog.title;
  }
  const toast = () => app.useToastStore.getState().message;
  return { ...app, phone, id, answer, toast };
}

test('moderators learn what was reported, and nobody else does', async () => {
  const omar = await signUp('Omar', url);
  const amal = await reporter();
  const chat = '6f1c3c5e-0000-4000-8000-000000000001';
  const message = '6f1c3c5e-0000-4000-8000-000000000002';
  const onBlocked = vi.fn();
  const report = {
    reportedUserId: omar.id,
    name: 'Omar',
    conversationId: chat,
    messageId: message,
    // An emoji where the text is cut.
    messageText: `${'x'.repeat(3_999)}😀`,
    onBlocked,
  };

  amal.openReportFlow(report);
  expect(await amal.answer('Cancel')).toBe('Report this message');
  amal.openReportFlow(report);
  await amal.answer('Spam or scam');
  expect(await amal.answer('Cancel')).toBe('Report Omar?');
  amal.openReportFlow(report);
  await amal.answer('Harassment or hate');
  expect(await amal.answer('Report and block')).toBe('Report Omar?');
  await expect.poll(amal.toast).toBe('Reported and blocked Omar.');
  expect(onBlocked).toHaveBeenCalledOnce();
  expect(
    await done(amal.supabase.from('blocked_users').select()),
  ).toMatchObject([{ blocked_id: omar.id }]);

  const rows = await database.run(sql`select * from public.user_reports`);
  expect(rows).toMatchObject([
    {
      reporter_id: amal.id,
      reported_user_id: omar.id,
      conversation_id: chat,
      message_id: message,
      reason: 'harassment',
      details: null,
      message_text: 'x'.repeat(3_999),
      state: 'open',
    },
  ]);
  for (const client of [amal.supabase, omar.client])
    expect(await refused(client.from('user_reports').select())).toBe('42501');

  amal.phone.setOnline(false);
  amal.openReportFlow({ reportedUserId: omar.id, name: 'Omar' });
  expect(await amal.answer('Spam or scam')).toBe('Report Omar');
  await amal.answer('Report only');
  expect(await amal.answer('OK')).toBe('Could not report');
});
