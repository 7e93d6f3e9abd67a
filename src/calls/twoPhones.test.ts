import { beforeAll, expect, test, vi } from 'vitest';

import { type ChatPhone, newChatPhone } from '../../test/chatPhone';
import type { CallMedia, CallMediaSettings } from './media/callMedia';

/** Sound and picture that work at once. */
function fakeMedia(settings: CallMediaSettings, log: string[]): CallMedia {
  const did = (what: string) => void log.push(what);
  return {
    prepare: () => undefined,
    open: async () => did('open'),
    createOffer: async () => `offer of ${settings.callType}`,
    createAnswer: async (offer) => `answer to ${offer}`,
    takeAnswer: async (answer) => did(answer),
    sendCandidates: () => did('send candidates'),
    handle: async (signal) => did(signal.kind),
    begin: () => setTimeout(settings.onConnected),
    checkLink: () => undefined,
    toggleMuted: () => undefined,
    toggleSpeaker: () => undefined,
    toggleCamera: () => undefined,
    flipCamera: async () => undefined,
    toggleScreenShare: async () => undefined,
    requestVideoUpgrade: async () => undefined,
    respondToVideoUpgrade: async () => undefined,
    close: () => did('close'),
  };
}

async function withCalls(phone: ChatPhone) {
  const { CallEngine } = await import('./callEngine');
  const { useCallStore } = await import('./callStore');
  const history = await import('../database/dao/callHistoryDao');
  const log: string[] = [];
  const engine = new CallEngine((settings) => fakeMedia(settings, log));
  engine.start(phone.userId);
  return { ...phone, engine, log, call: useCallStore.getState, ...history };
}

let amal: Awaited<ReturnType<typeof withCalls>>;
let omar: typeof amal;
let chat: string;

beforeAll(async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  amal = await withCalls(await newChatPhone('amal'));
  omar = await withCalls(await newChatPhone('omar'));
  chat = await amal.app.openDirectConversation(omar.userId);
});

test('one calls, the other answers and hangs up', async () => {
  amal.engine.take({
    type: 'place',
    callType: 'audio',
    peer: {
      userId: omar.userId,
      displayName: 'Omar',
      avatarUrl: null,
      conversationId: chat,
    },
  });
  await vi.waitUntil(() => omar.call().status === 'incoming');
  await vi.waitUntil(() => amal.call().isRingingRemotely);
  omar.engine.take({ type: 'accept' });
  await vi.waitUntil(() => amal.call().startedAt && omar.call().startedAt);
  omar.engine.take({ type: 'hangUp' });
  await vi.waitUntil(() => amal.call().status === 'idle');
  for (const { call, log } of [amal, omar]) {
    expect(call().lastCall).toMatchObject({ callType: 'audio' });
    expect(log.at(-1)).toBe('close');
  }
});
