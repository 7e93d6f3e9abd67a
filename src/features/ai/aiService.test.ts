import { expect, test, vi } from 'vitest';

import { newPhone } from '../../../test/phone';
import { signIn } from '../../../test/signIn';

const phone = newPhone('amal', { languages: ['pt-BR'] });
const app = await phone.start(async () => ({
  ...(await import('./aiService')),
  ...(await import('../../store/dialogs')),
  ...(await import('../../platform/files')),
  ...(await import('../../services/authStore')),
  ...(await import('../../services/supabase')),
  ...(await import('../../i18n')),
}));
await app.useAuthStore.getState().initialize();
await signIn(app.supabase);

const sent: { url: string; init?: RequestInit }[] = [];
const answer = (status: number, body: string) =>
  phone.setFate((url, init) => {
    if (!url.includes('/ai-assistant')) return 'arrives';
    sent.push({ url, init });
    const headers = { 'Content-Type': 'application/json' };
    return new Response(body, { status, headers });
  });

const question = () => app.useDialogStore.getState().queue[0]!;
const press = (place: number) =>
  app.pressAlertButton(question(), question().buttons[place]!);

test('nothing leaves the phone before the person has agreed, once for each account', async () => {
  answer(200, '{"reply":"Olá","replies":["Sim",7]}');
  const both = () =>
    Promise.allSettled([
      app.translateText('Hi'),
      app.suggestReplies(['A: Hi']),
    ]);
  const refused = both();
  await vi.waitUntil(question);
  expect(app.useDialogStore.getState().queue).toHaveLength(1);
  press(0);
  for (const result of await refused)
    expect(result).toMatchObject({
      reason: { name: 'AiConsentDeclinedError' },
    });
  expect(sent).toEqual([]);

  const allowed = both();
  await vi.waitUntil(question);
  press(1);
  expect(await allowed).toMatchObject([{ value: 'Olá' }, { value: ['Sim'] }]);
  expect(JSON.parse(String(sent[0]?.init?.body))).toEqual({
    mode: 'translate',
    text: 'Hi',
    language: 'Portuguese',
  });
  await app.summarizeChat(['A: Hi', 'Me: Hi']);

  // As when another phone takes the account over.
  await app.supabase.auth.signOut({ scope: 'local' });
  await signIn(app.supabase);
  const next = app.summarizeChat(['A: Hi', 'Me: Hi']).catch(() => undefined);
  await vi.waitUntil(question);
  press(1);
  await next;
});

test('a voice message is written out', async () => {
  const uri = `${app.files.cacheFolder}note.m4a`;
  const bytes = Uint8Array.from({ length: 300 }, (_, place) => place % 256);
  await app.files.writeAsync(uri, bytes);
  answer(200, '{}');
  expect(await app.transcribeVoice(uri, 'audio/mp4')).toBe('');
  const { headers, body } = sent.at(-1)!.init!;
  // React Native's types know no reading from a form.
  const form = (await new Response(body, {
    headers,
  }).formData()) as unknown as Map<string, unknown>;
  const file = form.get('file') as File;
  expect([...form.keys()]).toEqual(['file', 'language']);
  expect([file.name, file.type]).toEqual(['voice.m4a', 'audio/mp4']);
  expect(new Uint8Array(await file.arrayBuffer())).toEqual(bytes);
  expect(form.get('language')).toBe('en');
});

test.each([
  [503, '{"error":"This game is over."}', 'انتهت هذه اللعبة.'],
  [503, '{"error":"Come back tomorrow."}', 'Come back tomorrow.'],
  [502, '<html>', 'المساعد غير متاح الآن. حاول مرة أخرى.'],
  [200, '{}', 'المساعد غير متاح الآن. حاول مرة أخرى.'],
])('%i %s is told as %s', async (status, body, told) => {
  await app.setLanguage('ar');
  answer(status, body);
  await expect(app.translateText('Hi')).rejects.toThrow(told);
});

test.each([
  ['**Hi** there', '*Hi* there'],
  ['## Plan', '*Plan*'],
  ['### **Plan** ', '*Plan*'],
  ['- milk', '• milk'],
  ['  * eggs', '• eggs'],
  ['a\n\n- b', 'a\n• b'],
  ['2 * 3 * 4', '2 * 3 * 4'],
  ['* **Tip:** __drink__ water', '• *Tip:* _drink_ water'],
])('%j reads %j in a chat', (markdown, chat) =>
  expect(app.markdownToChat(markdown)).toBe(chat),
);
