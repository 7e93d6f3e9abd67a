import type { Page } from 'playwright-core';

import type { StoredFile } from './longUse';

const SECONDS = 5;

/** Runs in the page: records one sound, and keeps it under many names. */
async function record({ count, ms }: { count: number; ms: number }) {
  const context = new AudioContext();
  const tone = context.createOscillator();
  const stream = context.createMediaStreamDestination();
  tone.connect(stream);
  tone.start();
  const recorder = new MediaRecorder(stream.stream, { mimeType: 'audio/mp4' });
  const recorded = new Promise<Blob>((resolve) => {
    recorder.ondataavailable = ({ data }) => resolve(data);
  });
  recorder.start();
  await new Promise((resolve) => setTimeout(resolve, ms));
  recorder.stop();
  const sound = await recorded;
  await context.close();

  const root = await navigator.storage.getDirectory();
  const create = { create: true };
  const documents = await root.getDirectoryHandle('documents', create);
  const folder = await documents.getDirectoryHandle('wendral-media', create);
  for (let number = 0; number < count; number += 1) {
    const file = await folder.getFileHandle(`voice-${number}.m4a`, create);
    const stream = await file.createWritable();
    await stream.write(sound);
    await stream.close();
  }
}

/**
 * Puts voice messages into the phone's media folder. The application has to
 * start anew.
 */
export async function takeVoices(
  page: Page,
  count: number,
): Promise<StoredFile[]> {
  await page.goto(new URL('/favicon.ico', page.url()).href);
  await page.evaluate(record, { count, ms: SECONDS * 1_000 });
  return Array.from({ length: count }, (_, number) => ({
    type: 'voice',
    name: `voice-${number}.m4a`,
    mimeType: 'audio/mp4',
    durationMs: SECONDS * 1_000,
    waveform: Array.from({ length: 48 }, (_, bar) => (bar * number * 37) % 100),
  }));
}
