import {
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacket,
  Output,
  WebMOutputFormat,
} from 'mediabunny';
import { expect, test } from 'vitest';

import { finishRecording } from './finishRecording.web';

const SAMPLE_RATE = 48_000;

/** What a microphone that stopped for a moment has left. */
async function recordWithGap(packets: number): Promise<Blob> {
  const target = new BufferTarget();
  const output = new Output({ format: new WebMOutputFormat(), target });
  const source = new EncodedAudioPacketSource('opus');
  output.addAudioTrack(source);
  await output.start();
  for (let packet = 0; packet < packets; packet += 1) {
    const gap = packet < 20 ? 0 : 0.1;
    await source.add(
      new EncodedPacket(
        new Uint8Array([0xfc, 0xff, 0xfe]),
        'key',
        packet * 0.02 + gap,
        0.02,
      ),
      {
        decoderConfig: {
          codec: 'opus',
          sampleRate: SAMPLE_RATE,
          numberOfChannels: 1,
        },
      },
    );
  }
  await output.finalize();
  return new Blob([target.buffer ?? '']);
}

/** As players go by it, in seconds: the steps from each packet to the next. */
function playingTime(file: ArrayBuffer): number {
  const steps = Buffer.from(file).indexOf('stts') + 8;
  const table = new DataView(file, steps);
  let time = 0;
  for (let entry = 0; entry < table.getUint32(0); entry += 1)
    time += table.getUint32(4 + 8 * entry) * table.getUint32(8 + 8 * entry);
  return time / SAMPLE_RATE;
}

test('a gap in a recording makes what follows no slower', async () => {
  const recording = await recordWithGap(800);
  const finished = await finishRecording({ recording, isFound: false });
  expect(playingTime(finished?.file ?? new ArrayBuffer())).toBeCloseTo(16.1);
});
