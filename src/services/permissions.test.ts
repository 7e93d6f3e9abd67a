import { beforeEach, expect, test, vi } from 'vitest';

import {
  usePermissionPrimerStore,
  type PrimerChoice,
} from '../store/permissionPrimers';
import { isAppLockHeld } from './appLockHold';
import {
  ensureCallPermissions,
  ensureMicrophonePermission,
} from './permissions';

/** What the system knows, and what the person will say when it asks. */
let known: Record<string, PermissionState>;
let decides: PermissionState;
let asked: string[];
let cards: { icons: readonly string[]; message: string }[];

let answer: PrimerChoice;
usePermissionPrimerStore.subscribe(({ queue: [card] }) => {
  if (!card) return;
  cards.push(card);
  card.answer(answer);
});

beforeEach(() => {
  known = { microphone: 'prompt', camera: 'prompt' };
  asked = [];
  cards = [];
  vi.stubGlobal('navigator', {
    permissions: {
      query: async ({ name }: { name: string }) => ({
        get state() {
          return known[name];
        },
      }),
    },
    mediaDevices: {
      async getUserMedia({ audio, video }: MediaStreamConstraints) {
        expect(isAppLockHeld()).toBe(true);
        if (audio) asked.push('microphone');
        if (video) asked.push('camera');
        for (const name of asked) known[name] = decides;
        return { getTracks: () => [] };
      },
    },
  });
  return () => vi.unstubAllGlobals();
});

test.each<[PermissionState, PrimerChoice, PermissionState, boolean, string]>([
  ['granted', 'notnow', 'denied', true, ''],
  ['prompt', 'notnow', 'granted', false, 'To record voice messages, allow'],
  ['prompt', 'continue', 'granted', true, 'To record voice messages, allow'],
  ['prompt', 'continue', 'denied', false, 'To record voice messages, allow'],
  ['denied', 'continue', 'granted', false, 'Tap Settings > Permissions'],
])(
  'microphone %s, card answered %s, system says %s: %s',
  async (state, choice, decision, held, card) => {
    known.microphone = state;
    decides = decision;
    answer = choice;
    expect(await ensureMicrophonePermission()).toBe(held);
    expect(cards.map(({ message }) => message)).toEqual(
      card ? [expect.stringContaining(card)] : [],
    );
    const reached = state === 'prompt' && choice === 'continue';
    expect(asked).toEqual(reached ? ['microphone'] : []);
  },
);

test('a video call asks once, for what is missing, and explains a refusal', async () => {
  known.microphone = 'granted';
  decides = 'denied';
  answer = 'continue';
  expect(await ensureCallPermissions(true)).toBe(false);
  expect(asked).toEqual(['camera']);
  expect(cards.map(({ icons }) => icons)).toEqual([
    ['call', 'mic', 'videocam'],
    ['call', 'mic'],
  ]);
});
