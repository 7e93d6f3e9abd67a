import { useEffect, useState, useSyncExternalStore } from 'react';

import { useIsAnyCallOn } from '../../../calls/useIsAnyCallOn';
import { useStableCallback } from '../../../components/useStableCallback';
import { video as videos } from '../../../platform/video';
import { whileHeard } from '../../../services/soundTurn';

type Props = {
  uri: string;
  paused: boolean;
  onDrawn: () => void;
  onFailed: () => void;
  onEnd: () => void;
};

/** Plays once, without any controls. */
export function StatusVideo({ uri, paused, ...props }: Props) {
  const [video] = useState(() => videos.open(uri, { orSilent: true }));
  const { hasPicture, hasFailed } = useSyncExternalStore(
    video.onChange,
    video.state,
  );
  const isInCall = useIsAnyCallOn();
  const draw = useStableCallback(props.onDrawn);
  const fail = useStableCallback(props.onFailed);
  const end = useStableCallback(props.onEnd);

  useEffect(() => {
    const endTurn = whileHeard(video);
    return () => {
      endTurn();
      video.close();
    };
  }, [video]);
  useEffect(() => video.onEnd(end), [video, end]);
  useEffect(() => {
    // A call has taken the sound, and the picture goes on.
    video.setMuted(isInCall);
    if (paused) video.pause();
    else video.play();
  }, [video, paused, isInCall]);
  useEffect(() => {
    if (hasFailed) fail();
    else if (hasPicture) draw();
  }, [hasPicture, hasFailed, draw, fail]);

  return <videos.View video={video} />;
}
