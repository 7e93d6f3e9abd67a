/*
 * Runs the voice player against a test phone whose sounds are moved by hand with reach and end.
 * The tests share one player and its remembered places, and they check what is playing in the
 * store as well as the state of the sound opened last.
 */
import { beforeAll, expect, test } from 'vitest';

import { newPhone } from '../../../../test/phone';
import { textMessage } from '../../../../test/textMessage';
import type { Attachment } from '../../../database/records';

/**
 * Imported inside start, not at the top, so these modules load only when the phone calls for them.
 */
const app = await newPhone('listener').start(async () => ({
  ...(await import('../../../platform/appState.node')),
  ...(await import('../../../platform/files')),
  ...(await import('../../../platform/sound.node')),
  ...(await import('../../../services/soundTurn')),
  ...(await import('./voicePlayer')),
}));
const { toggleVoice, seekVoice, useVoicePlayer, openedSounds } = app;

const noteOf = (id: string) =>
  ({
    id,
    messageId: id,
    localUri: `${app.files.cacheFolder}${id}.m4a`,
    durationMs: 48_000,
  }) as Attachment;
const [first, second, gone] = ['first', 'second', 'gone'].map(noteOf);
if (!first || !second || !gone) throw new Error();

beforeAll(async () => {
  // `gone` gets no file, which is what makes toggling it answer false later.
  for (const { localUri } of [first, second])
    await app.files.writeAsync(localUri ?? '', 'sound');
});

const playing = () => useVoicePlayer.getState().playingId;
const newest = () => openedSounds.at(-1) ?? expect.fail();

test('one voice message plays at a time, each from where it was left', async () => {
  await toggleVoice(first);
  newest().reach(20);
  app.nextSpeed();
  // Kept now, because starting the second message opens another sound and newest() moves on.
  const before = newest();
  await toggleVoice(second);
  expect(before.state().isPlaying).toBe(false);
  expect(newest()).toMatchObject({ address: second.localUri, speed: 1.5 });

  await toggleVoice(first);
  expect(newest().state()).toMatchObject({ isPlaying: true, position: 20 });
  // While held, the part stays at 0.5 although the sound moves on to 21. Letting go puts the sound
  // at 0.5 × 48 = 24 seconds.
  seekVoice(first, 0.5, { isHeld: true });
  newest().reach(21);
  expect(app.heardPart(useVoicePlayer.getState(), first)).toBe(0.5);
  seekVoice(first, 0.5);
  expect(newest().state().position).toBe(24);

  newest().end();
  expect(app.heardPart(useVoicePlayer.getState(), first)).toBe(1);
  // A message heard to its end starts over instead of resuming there.
  await toggleVoice(first);
  expect(newest().state()).toMatchObject({ isPlaying: true, position: 0 });
});

test('nothing goes on by itself after an absence or another sound, or begins meanwhile', async () => {
  await toggleVoice(second);
  newest().reach(7);
  // Takes the turn and gives it back at once; the voice message is closed all the same.
  app.takeSound(() => undefined)();
  expect(newest().isClosed).toBe(true);

  await toggleVoice(second);
  expect(newest().state()).toMatchObject({ isPlaying: true, position: 7 });
  app.setAppVisibility('background');
  expect(newest().isClosed).toBe(true);

  // Pressed in the background, it neither starts then nor when the app returns; it takes a new
  // press.
  await toggleVoice(first);
  app.setAppVisibility('active');
  expect(playing()).toBeNull();
  await toggleVoice(first);
  expect(playing()).toBe('first');
});

test('a voice message ends for a recording, with its message and with its chat', async () => {
  await toggleVoice(second);
  const endRecording = app.takeSound(() => undefined);
  expect(playing()).toBeNull();
  // The turn is given back first, so the false below comes from the missing file and not from the
  // recording.
  endRecording();
  expect(await toggleVoice(gone)).toBe(false);

  await toggleVoice(first);
  const deletedAt = '2026-05-03T11:00:00.000Z';
  // Deleting another message leaves the playing one alone.
  app.silenceDeleted([textMessage(null, { id: 'second', deletedAt })]);
  expect(playing()).toBe('first');
  app.silenceDeleted([textMessage(null, { id: 'first', deletedAt })]);
  expect(playing()).toBeNull();

  // Not awaited yet: the chat is left while the message is still starting, and that start must not
  // end in sound.
  const isPlayed = toggleVoice(second);
  app.leaveVoices();
  await isPlayed;
  expect(playing()).toBeNull();
  expect(newest().state().isPlaying).toBe(false);
});
