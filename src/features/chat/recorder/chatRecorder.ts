import { createStore } from 'zustand/vanilla';

import {
  forgetRecording,
  listRecordings,
  type Recording,
  saveRecording,
  wasDeletedSince,
} from '../../../database/dao/recordingsDao';
import { t } from '../../../i18n';
import { MEDIA_FOLDER } from '../../../media/mediaFolder';
import {
  buildWaveform,
  MAX_VOICE_NOTE_MS,
  meteringToAmplitude,
} from '../../../media/voiceNote';
import { digest } from '../../../platform/digest';
import { keepAwake } from '../../../platform/keepAwake';
import { permissions } from '../../../platform/permissions';
import { recorder } from '../../../platform/recorder';
import type { OpenRecorder, Recorded } from '../../../platform/recorder.types';
import { chatsChanged } from '../../../services/chatChanges';
import { ensureMicrophonePermission } from '../../../services/permissions';
import { takeSound } from '../../../services/soundTurn';
import { showToast, useToastStore } from '../../../store/toasts';
import { type PickedItem, voiceItem } from '../sending/sendFiles';

/** Whoever lets go sooner only wanted to tap. */
const SHORTEST_MS = 600;

const IDLE = { phase: 'idle', since: null, isViewOnce: false } as const;

export type RecorderState = {
  /** `locked`: it goes on without the finger. */
  phase: 'idle' | 'holding' | 'locked';
  /** Since when the microphone records, by `Date.now`; null until then. */
  since: number | null;
  isViewOnce: boolean;
  /** Recordings that ended by themselves, to be sent or deleted. */
  waiting: Recording[];
};

/** It takes the place of the field. */
export const hasBar = ({ phase, waiting }: RecorderState): boolean =>
  phase !== 'idle' || waiting.length > 0;

/** Only the person deletes what they said: whatever else ends it has it wait. */
type End = 'send' | 'delete' | 'wait';
type Ended = { how: End; isViewOnce: boolean };

/** Until they are sent or wait, by their id: their chat may be opened anew. */
const underWay = new Map<string, Promise<unknown>>();

/**
 * What the phone had no room for. It is tried again when it is sent, and lives as
 * long as the application.
 */
const unkept = new Map<
  string,
  {
    recording: Recording;
    makeAsync: () => Promise<void>;
    opened: OpenRecorder;
  }
>();

/** Of one that waits: its file may still be in the making, or have failed. */
async function keepAfterAll(id: string): Promise<void> {
  await underWay.get(id);
  const held = unkept.get(id);
  if (!held) return;
  await held.makeAsync();
  await saveRecording(held.recording);
  unkept.delete(id);
}

async function saveChoice(recording: Recording): Promise<void> {
  await underWay.get(recording.id);
  const held = unkept.get(recording.id);
  if (held) held.recording = recording;
  // Without a length its file is still to be made.
  await saveRecording(held ? { ...recording, durationMs: null } : recording);
}

const report = (error: unknown) =>
  console.warn('[voice] Could not keep the recording:', error);
const tellToHold = () => showToast(t('chat', 'holdMic'));
/** It would cover the way up to the lock. */
function hideWhatWasTold(): void {
  const { message, hide } = useToastStore.getState();
  if (message === t('chat', 'holdMic')) hide();
}

const withSound = (
  recording: Recording,
  { durationMs, levels }: Recorded,
): Recording => ({
  ...recording,
  durationMs,
  waveform: buildWaveform(levels.map(meteringToAmplitude)),
});

async function forget(recording: Recording): Promise<void> {
  await forgetRecording(recording);
  chatsChanged([recording.conversationId]);
}

async function remove(recording: Recording): Promise<void> {
  await recorder.removeAsync(recording.localUri);
  await forget(recording);
}

/** What the application's end has left of it. */
async function recover(recording: Recording): Promise<Recording[]> {
  if (recording.durationMs !== null) return [recording];
  const recorded = await recorder.recoverAsync(recording.localUri);
  if (!recorded) {
    await remove(recording);
    return [];
  }
  const recovered = withSound(recording, recorded);
  await saveRecording(recovered);
  return [recovered];
}

/** What is said in one chat, from the press until it is sent or deleted. */
export function createChatRecorder(
  conversationId: string,
  /** Returns those that couldn't be kept. */
  sendFiles: (items: PickedItem[]) => Promise<PickedItem[]>,
) {
  const store = createStore<RecorderState>()(() => ({ ...IDLE, waiting: [] }));
  let current: { id: string; end: (as: Ended) => void } | null = null;

  function end(how: End): void {
    const ended = current;
    current = null;
    const { isViewOnce } = store.getState();
    // The bar of one that waits takes the place of this one.
    if (how !== 'wait') store.setState(IDLE);
    ended?.end({ how, isViewOnce });
  }

  const wait = (recording: Recording) =>
    store.setState(({ waiting }) => ({
      ...(current ? {} : IDLE),
      waiting: [...waiting, recording],
    }));
  const waitNoLonger = ({ id }: Recording) =>
    store.setState(({ waiting }) => ({
      waiting: waiting.filter((one) => one.id !== id),
    }));

  const begun = (id: string, isViewOnce = false): Recording => ({
    id,
    conversationId,
    localUri: `${MEDIA_FOLDER}${id}.m4a`,
    durationMs: null,
    waveform: [],
    isViewOnce,
  });

  /** False when it couldn't be kept. */
  async function send(
    recording: Recording,
    made?: Promise<unknown>,
  ): Promise<boolean> {
    const failed = await sendFiles([{ ...voiceItem(recording), made }]);
    return failed.length === 0;
  }

  async function finish(
    opened: OpenRecorder,
    recording: Recording,
    how: End,
  ): Promise<void> {
    if (how === 'delete' || opened.duration() < SHORTEST_MS) {
      if (how === 'send') tellToHold();
      await opened.discardAsync();
      await forget(recording);
      return;
    }
    const { makeAsync: makeFile, ...sound } = opened.finish();
    let isMade = false;
    /** Not twice, though what follows may fail: the recorder has given it away. */
    async function makeAsync() {
      if (!isMade) await makeFile();
      isMade = true;
    }
    const begunAt = new Date(Date.now() - sound.durationMs);
    const recorded = withSound(recording, sound);
    const kept = makeAsync().then(() => saveRecording(recorded));
    if (how === 'send' && (await send(recorded, kept))) return;
    wait(recorded);
    await kept.catch((error: unknown) => {
      report(error);
      unkept.set(recorded.id, { recording: recorded, makeAsync, opened });
    });
    if (await wasDeletedSince(conversationId, begunAt)) await remove(recorded);
    else chatsChanged([conversationId]);
  }

  async function record(id: string): Promise<void> {
    const ended = new Promise<Ended>((resolve) => {
      current = { id, end: resolve };
    });
    const isOn = () => current?.id === id;
    const endByItself = (how: End) => {
      if (isOn()) end(how);
    };
    const giveTurn = takeSound(() => endByItself('wait'));
    const letSleep = keepAwake();
    try {
      if (!(await ensureMicrophonePermission())) return;
      // Nobody holds the button any more when they have answered.
      if (!isOn()) return tellToHold();
      const recording = begun(id);
      const opening = recorder.startAsync(recording.localUri, () =>
        endByItself('wait'),
      );
      // Drawn while the microphone begins, which takes longer.
      store.setState(({ phase }) => ({
        phase: phase === 'locked' ? phase : 'holding',
      }));
      hideWhatWasTold();
      const opened = await opening;
      // Before it records, the person may have chosen already.
      const chosen = { isViewOnce: store.getState().isViewOnce };
      saveRecording({ ...recording, ...chosen }).catch(report);
      if (isOn()) store.setState({ since: Date.now() });
      const limit = setTimeout(() => endByItself('send'), MAX_VOICE_NOTE_MS);
      const { how, isViewOnce } = await ended;
      clearTimeout(limit);
      await finish(opened, { ...recording, isViewOnce }, how);
    } finally {
      giveTurn();
      letSleep();
      endByItself('delete');
      if (!current) store.setState(IDLE);
    }
  }

  async function readWaiting(): Promise<void> {
    await Promise.allSettled(underWay.values());
    const found = await listRecordings(conversationId);
    const ended = found.filter(
      ({ id }) => !underWay.has(id) && !unkept.has(id),
    );
    const here = [...unkept.values()]
      .map(({ recording }) => recording)
      .filter((recording) => recording.conversationId === conversationId);
    const waiting = await Promise.all(
      ended.map((recording) =>
        recover(recording).catch((error: unknown) => {
          report(error);
          return [];
        }),
      ),
    );
    store.setState({ waiting: [...waiting.flat(), ...here] });
  }

  return {
    store,

    /** Finds what waits since the chat was left. */
    open(): void {
      readWaiting().catch(report);
      // A browser answers this late while a finger presses.
      permissions.readAsync('microphone').catch(() => undefined);
    },

    press(): void {
      if (current || hasBar(store.getState())) return;
      const id = digest.randomUUID();
      const run = record(id)
        .finally(() => underWay.delete(id))
        .catch((error: unknown) => {
          report(error);
          showToast(t('chat', 'notSent'), 'error');
          return readWaiting().catch(report);
        });
      underWay.set(id, run);
    },

    lock(): void {
      // It may have ended while the finger still lay there.
      if (current) store.setState({ phase: 'locked' });
    },

    end,

    /** Of the one that is recorded, or of one that waits. */
    setViewOnce(isViewOnce: boolean): void {
      if (current) {
        store.setState({ isViewOnce });
        saveRecording(begun(current.id, isViewOnce)).catch(report);
        return;
      }
      const [first, ...others] = store.getState().waiting;
      if (!first) return;
      const changed = { ...first, isViewOnce };
      store.setState({ waiting: [changed, ...others] });
      saveChoice(changed).catch(report);
    },

    sendWaiting(recording: Recording): void {
      waitNoLonger(recording);
      const { id } = recording;
      const isMade = !underWay.has(id) && !unkept.has(id);
      void send(recording, isMade ? undefined : keepAfterAll(id)).then(
        (isSent) => {
          if (!isSent) wait(recording);
        },
      );
    },

    async deleteWaiting(recording: Recording): Promise<void> {
      waitNoLonger(recording);
      await underWay.get(recording.id);
      await unkept.get(recording.id)?.opened.discardAsync().catch(report);
      unkept.delete(recording.id);
      await remove(recording).catch(report);
    },
  };
}

export type ChatRecorder = ReturnType<typeof createChatRecorder>;
