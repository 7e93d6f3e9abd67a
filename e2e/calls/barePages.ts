import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';

import type { SupabaseClient } from '@supabase/supabase-js';
import type { Page } from 'playwright-core';
import { inject } from 'vitest';

import { done, type Person, signUp } from '../../test/people';
import { openPhone } from '../phone';

const library = readFileSync(
  createRequire(import.meta.url).resolve(
    '@supabase/supabase-js/dist/umd/supabase.js',
  ),
  'utf8',
);

type Session = { url: string; access_token: string; refresh_token: string };

declare global {
  var supabase: {
    createClient: (
      url: string,
      key: string,
      settings: object,
    ) => SupabaseClient;
  };
  /** Signed in. */
  var client: SupabaseClient;
  var call: (chat: string) => Promise<void>;
  var accept: () => Promise<void>;
  var hangUp: () => void;
  /** By the machine's clock. */
  var times: { tapped: number; rang: number };
}

/** Runs in the page. */
async function takeSession({ url, ...session }: Session): Promise<void> {
  globalThis.client = supabase.createClient(url, 'any', {
    auth: { persistSession: false, autoRefreshToken: false },
  });
  await client.auth.setSession(session);
  await client.realtime.setAuth();
}

/** Does nothing by itself. */
export async function openBarePage(
  address: string,
  person: Person,
): Promise<Page> {
  // Some file that runs nothing.
  const { page } = await openPhone({ address: `${address}/notifications.js` });
  await page.addScriptTag({ content: library });
  const { session } = (await person.client.auth.getSession()).data;
  if (!session) throw new Error('Not signed in');
  const { access_token, refresh_token } = session;
  const url = inject('backendUrl');
  await page.evaluate(takeSession, { url, access_token, refresh_token });
  return page;
}

type Own = { id: string; otherId: string };

/** Runs in the page: the same steps as the application's, and nothing else. */
async function beReady({ id, otherId }: Own): Promise<void> {
  const config = { private: true };
  const say = async (payload: object) =>
    client.rpc('speak', {
      channel: `call:${otherId}`,
      words: [{ event: 'call', payload }],
    });

  /** Until the returned function is called. */
  function ring() {
    const context = new AudioContext();
    const tone = context.createOscillator();
    tone.connect(context.destination);
    tone.start();
    return () => void context.close();
  }
  let hush = () => {};

  let connection: RTCPeerConnection;
  let offer = '';
  async function open() {
    connection = new RTCPeerConnection({ iceCandidatePoolSize: 1 });
    globalThis.connections = [connection];
    connection.addEventListener('track', ({ streams: [stream] }) => {
      const heard = new Audio();
      heard.srcObject = stream ?? null;
      void heard.play();
    });
    const own = await navigator.mediaDevices.getUserMedia({ audio: true });
    for (const track of own.getTracks()) connection.addTrack(track, own);
    globalThis.hangUp = () => {
      for (const track of own.getTracks()) track.stop();
      connection.close();
    };
  }
  async function describe() {
    await connection.setLocalDescription();
    while (connection.iceGatheringState !== 'complete')
      await new Promise((resolve) =>
        connection.addEventListener('icegatheringstatechange', resolve),
      );
    return connection.localDescription?.sdp ?? '';
  }

  globalThis.times = { tapped: 0, rang: 0 };
  globalThis.call = async (chat) => {
    times.tapped = Date.now();
    await open();
    const { data } = await client.rpc('create_call_invitation', {
      target_conversation_id: chat,
      target_call_type: 'audio',
      target_offer_sdp: await describe(),
    });
    await say({ kind: 'offer', from: id, made: data });
    hush = ring();
  };
  globalThis.accept = async () => {
    times.tapped = Date.now();
    hush();
    await open();
    await connection.setRemoteDescription({ type: 'offer', sdp: offer });
    await say({ kind: 'answer', from: id, sdp: await describe() });
  };

  const channel = client.channel(`call:${id}`, { config });
  channel.on('broadcast', { event: 'call' }, async ({ payload }) => {
    if (payload.kind === 'answer') {
      hush();
      return connection.setRemoteDescription({
        type: 'answer',
        sdp: payload.sdp,
      });
    }
    const { data } = await client
      .from('call_invitations')
      .select('offer_sdp')
      .eq('callee_id', id)
      .order('created_at', { ascending: false })
      .limit(1);
    offer = data?.[0]?.offer_sdp ?? '';
    times.rang = Date.now();
    hush = ring();
  });
  await new Promise<void>((resolve) =>
    channel.subscribe((status) => status === 'SUBSCRIBED' && resolve()),
  );
}

/** Two pages that can call each other and do nothing else. */
export async function openBarePages(address: string) {
  const caller = await signUp('bare');
  const callee = await signUp('bare');
  const chat = await done(
    caller.client.rpc('create_direct_conversation', { other_user: callee.id }),
  );
  async function open(own: Person, { id: otherId }: Person): Promise<Page> {
    const page = await openBarePage(address, own);
    await page.evaluate(beReady, { id: own.id, otherId });
    return page;
  }
  return {
    caller: await open(caller, callee),
    callee: await open(callee, caller),
    chat: String(chat),
  };
}
