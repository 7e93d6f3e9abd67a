import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';

import type { SupabaseClient } from '@supabase/supabase-js';
import type { Page } from 'playwright-core';
import { inject } from 'vitest';

import { done, signUp } from '../../test/people';
import { openPhone } from '../phone';

const library = readFileSync(
  createRequire(import.meta.url).resolve(
    '@supabase/supabase-js/dist/umd/supabase.js',
  ),
  'utf8',
);

declare global {
  var supabase: {
    createClient: (
      url: string,
      key: string,
      settings: object,
    ) => SupabaseClient;
  };
  var call: (chat: string) => Promise<void>;
  var accept: () => Promise<void>;
  var hangUp: () => void;
  /** By the machine's clock. */
  var times: { tapped: number; rang: number };
}

type Own = {
  url: string;
  access_token: string;
  refresh_token: string;
  id: string;
  otherId: string;
};

/** Runs in the page: the same steps as the application's, and nothing else. */
async function beReady({ url, id, otherId, ...session }: Own): Promise<void> {
  const client = supabase.createClient(url, 'any', {
    auth: { persistSession: false, autoRefreshToken: false },
  });
  await client.auth.setSession(session);
  await client.realtime.setAuth();
  const config = { private: true };
  const say = (payload: object) =>
    client.channel(`call:${otherId}`, { config }).httpSend('call', payload);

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
  const url = inject('backendUrl');
  const people = [await signUp('bare'), await signUp('bare')] as const;
  const chat = await done(
    people[0].client.rpc('create_direct_conversation', {
      other_user: people[1].id,
    }),
  );
  async function open(own: 0 | 1): Promise<Page> {
    // Some file that runs nothing.
    const { page } = await openPhone({
      address: `${address}/notifications.js`,
    });
    await page.addScriptTag({ content: library });
    const { id, client } = people[own];
    const { session } = (await client.auth.getSession()).data;
    if (!session) throw new Error('Not signed in');
    const { access_token, refresh_token } = session;
    const otherId = people[own === 0 ? 1 : 0].id;
    await page.evaluate(beReady, {
      url,
      id,
      otherId,
      access_token,
      refresh_token,
    });
    return page;
  }
  return { caller: await open(0), callee: await open(1), chat: String(chat) };
}
