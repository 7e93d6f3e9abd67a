import { LastingChannel } from '../services/lastingChannel';
import { signedInUserId } from '../services/signedInUser';
import { supabase } from '../services/supabase';
import { pauseAfter } from '../utils/retryDelay';
import { isCallSignal, type CallSignal } from './callSignals';

const EVENT = 'call';
const ANSWER_WITHIN_MS = 10_000;
const RETRIES = 4;

const channelOf = (userId: string) => `call:${userId}`;
const config = { private: true };

/** Until the channel is left. */
export function hearSignals(
  userId: string,
  {
    hear,
    onJoined,
    mayWait,
  }: {
    hear: (signal: CallSignal) => void;
    /** Whatever was said before is lost. */
    onJoined: () => void;
    /** Whether messages are more urgent now. */
    mayWait: () => boolean;
  },
): LastingChannel {
  return new LastingChannel(channelOf(userId), {
    config,
    listen: (joining) =>
      joining.on('broadcast', { event: EVENT }, ({ payload }) => {
        if (isCallSignal(payload)) hear(payload);
      }),
    onJoined,
    letsOthersFirst: mayWait,
  });
}

/** By a request: only its owner may join a person's channel. */
async function send(userId: string, signal: CallSignal): Promise<void> {
  // Without a sign-in it would be refused, and the client may still be reading it.
  await supabase.realtime.setAuth().catch(() => undefined);
  const channel = supabase.channel(channelOf(userId), { config });
  try {
    const from = signedInUserId();
    await channel.httpSend(
      EVENT,
      { ...signal, from },
      { timeout: ANSWER_WITHIN_MS },
    );
  } finally {
    void supabase.removeChannel(channel);
  }
}

/** Fails when it didn't get through again and again. */
export async function tellPhone(
  userId: string,
  signal: CallSignal,
): Promise<void> {
  for (let failures = 0; ; failures += 1)
    try {
      return await send(userId, signal);
    } catch (error) {
      if (failures === RETRIES) throw error;
      await pauseAfter(failures);
    }
}
