import { files, readFile } from './files.web';
import type { Recorded, Recorder } from './recorder.types';
import type { RecordingOrder } from './finishRecording.web';
import { loudness } from './loudness';
import {
  besideThePage,
  type MediaWork,
  startMediaWorker,
} from './mediaWork.web';

/** Twice as much may be lost when the page ends in the middle. */
const PIECE_MS = 250;

/** Not every browser writes this one; each writes something. */
const TYPE = 'audio/mp4';

/** Where a recording lies while it comes in. */
const pieces = (uri: string) => `${uri}.pieces`;

async function makeFile(
  uri: string,
  order: RecordingOrder,
  work: MediaWork,
): Promise<Recorded | null> {
  const finished = await besideThePage(work, 'finishRecording', order);
  if (!finished) return null;
  const { file, ...recorded } = finished;
  await files.writeAsync(uri, new Uint8Array(file));
  return recorded;
}

const eventOf = (media: MediaRecorder, name: 'start' | 'stop') =>
  new Promise((resolve, reject) => {
    media.addEventListener(name, resolve, { once: true });
    media.addEventListener('error', reject, { once: true });
  });

/** Writes each piece as it comes. Returns what ends that, and removes them. */
function keepPieces(media: MediaRecorder, uri: string) {
  const opened = files.openWriterAsync(uri);
  let written: Promise<void> = opened.then(() => undefined);
  media.addEventListener('dataavailable', ({ data }) => {
    const bytes = data.arrayBuffer();
    written = written.then(async () =>
      (await opened).write(new Uint8Array(await bytes)),
    );
    // The page still has it all; only its end would lose something.
    written.catch(() => undefined);
  });
  return async () => {
    await written.catch(() => undefined);
    await (await opened).close();
    await files.removeAsync(uri);
  };
}

const LEVEL_EVERY_MS = 100;
/** As many as come in that time, at the usual rate. */
const WAVES = 4_096;

/** Notes how loud it is, until `stop`. */
function listen(stream: MediaStream) {
  const context = new AudioContext();
  const analyser = new AnalyserNode(context, { fftSize: WAVES });
  context.createMediaStreamSource(stream).connect(analyser);
  const waves = new Float32Array(WAVES);
  const levels: number[] = [];
  const timer = setInterval(() => {
    analyser.getFloatTimeDomainData(waves);
    levels.push(loudness(waves));
  }, LEVEL_EVERY_MS);
  return {
    levels,
    stop() {
      clearInterval(timer);
      if (context.state !== 'closed') void context.close();
    },
  };
}

export const recorder: Recorder = {
  async startAsync(uri, onLost) {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    const recording: Blob[] = [];
    const media = new MediaRecorder(
      stream,
      MediaRecorder.isTypeSupported(TYPE) ? { mimeType: TYPE } : {},
    );
    const letGo = () => stream.getTracks().forEach((track) => track.stop());
    media.ondataavailable = ({ data }) => recording.push(data);
    media.onerror = letGo;
    media.onstop = onLost;
    async function begin() {
      media.start(PIECE_MS);
      await eventOf(media, 'start');
      return {
        since: performance.now(),
        forgetPieces: keepPieces(media, pieces(uri)),
        work: startMediaWorker(),
        heard: listen(stream),
      };
    }
    const { since, forgetPieces, work, heard } = await begin().catch(
      (error: unknown) => {
        // Otherwise the microphone would stay open.
        letGo();
        throw error;
      },
    );

    async function stop() {
      heard.stop();
      if (media.state !== 'inactive') {
        const stopped = eventOf(media, 'stop');
        media.stop();
        await stopped;
      }
      letGo();
      return new Blob(recording);
    }
    const cleanUp = () =>
      forgetPieces().catch((error: unknown) =>
        console.warn('[voice] Could not remove pieces:', error),
      );
    const duration = () => performance.now() - since;
    let ready: MediaWork | null = work;
    async function makeAsync() {
      const maker = ready ?? startMediaWorker();
      ready = null;
      const order = { recording: await stop(), isFound: false };
      if (!(await makeFile(uri, order, maker)))
        throw new Error('The browser recorded nothing');
      void cleanUp();
    }
    return {
      duration,
      finish: () => ({
        durationMs: Math.round(duration()),
        levels: heard.levels,
        makeAsync,
      }),
      async discardAsync() {
        work.worker.terminate();
        await stop();
        await cleanUp();
      },
    };
  },
  async recoverAsync(uri) {
    const found = (await files.infoAsync(pieces(uri))) ? pieces(uri) : uri;
    if (!(await files.infoAsync(found))) return null;
    const recorded = await makeFile(
      uri,
      { recording: await readFile(found), isFound: true },
      startMediaWorker(),
    );
    await files.removeAsync(pieces(uri));
    return recorded;
  },
  async removeAsync(uri) {
    await files.removeAsync(pieces(uri));
    await files.removeAsync(uri);
  },
};
