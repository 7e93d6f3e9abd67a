import { LastingChannel } from '../services/lastingChannel';
import { speakSurely } from '../services/speaking';
import { isCallSignal, type CallSignal } from './callSignals';

const EVENT = 'call';

const channelOf = (userId: string) => `call:${userId}`;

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
    config: { private: true, broadcast: { replication_ready: true } },
    listen: (joining) =>
      joining.on('broadcast', { event: EVENT }, ({ payload }) => {
        if (isCallSignal(payload)) hear(payload);
      }),
    onJoined,
    letsOthersFirst: mayWait,
  });
}

/**
 * The server adds who says it. Fails when it didn't get through again and again.
 */
export const tellPhone = (userId: string, signal: CallSignal): Promise<void> =>
  speakSurely(channelOf(userId), [{ event: EVENT, payload: signal }]);
