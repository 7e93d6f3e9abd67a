import type { Page } from 'playwright-core';

import type { StoredFile } from './longUse';
import { mediaFolder } from './mediaFolder';

const SECONDS = 5;

/** Runs in the page: records one sound, and keeps it under many names. */
async function record(
  folder: FileSystemDirectoryHandle,
  { count, ms }: { count: number; ms: number },
) {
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

  for (let number = 0; number < count; number += 1) {
    const file = await folder.getFileHandle(`voice-${number}.m4a`, {
      create: true,
    });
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
  const folder = await mediaFolder(page);
  await folder.evaluate(record, { count, ms: SECONDS * 1_000 });
  return Array.from({ length: count }, (_, number) => ({
    type: 'voice',
    name: `voice-${number}.m4a`,
    mimeType: 'audio/mp4',
    durationMs: SECONDS * 1_000,
    waveform: Array.from({ length: 48 }, (_, bar) => (bar * number * 37) % 100),
  }));
}
