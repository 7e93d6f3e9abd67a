import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { Easing, useSharedValue, withTiming } from 'react-native-reanimated';

import { video as videos } from '../../../../platform/video';
import { whileHeard } from '../../../../services/soundTurn';
import { isWhole, type TrimWindow } from './trimWindow';

/** Players jump to a moment that is close to the one asked for. */
const INEXACT_MS = 200;
/** Paused this close to the end, the window begins anew. */
const NEAR_END_MS = 150;

/** It takes this long to start; a button that flashes up would look like a fault. */
const STARTS_WITHIN_MS = 250;

type Options = { address: string; durationMs: number; isMuted: boolean };

/** Plays what is kept of a video, over and over. */
export function useTrimPlayer({ address, durationMs, isMuted }: Options) {
  const [video] = useState(() => videos.open(address));
  const isPlaying = useSyncExternalStore(
    video.onChange,
    () => video.state().isPlaying,
  );
  /** In milliseconds; it moves without drawing anything else anew. */
  const playhead = useSharedValue(0);
  const kept = useRef<TrimWindow>({ start: 0, end: durationMs });
  const [isHeld, setIsHeld] = useState(false);

  const isStill = !isPlaying && !isHeld;
  const [isResting, setIsResting] = useState(false);
  useEffect(() => {
    if (!isStill) return;
    const timer = setTimeout(setIsResting, STARTS_WITHIN_MS, true);
    return () => {
      clearTimeout(timer);
      setIsResting(false);
    };
  }, [isStill]);

  useEffect(() => {
    const endTurn = whileHeard(video);
    video.play();
    return () => {
      endTurn();
      video.close();
    };
  }, [video]);
  useEffect(() => video.setMuted(isMuted), [video, isMuted]);

  useEffect(() => {
    let turn: ReturnType<typeof setTimeout> | undefined;
    const isCut = () => !isWhole(kept.current, durationMs);
    const again = () => video.seekTo(kept.current.start / 1000);
    const follow = () => {
      clearTimeout(turn);
      const { isPlaying: isMoving, position } = video.state();
      const now = position * 1000;
      const { start, end } = kept.current;
      playhead.set(now);
      if (!isMoving) return;
      const left = end - now;
      if (isCut() && (now < start - INEXACT_MS || left <= 0)) return again();
      if (isCut()) turn = setTimeout(again, left);
      playhead.set(
        withTiming(end, { duration: Math.max(0, left), easing: Easing.linear }),
      );
    };
    const stops = [
      video.onChange(follow),
      video.onEnd(() => {
        if (!isCut()) return;
        again();
        video.play();
      }),
    ];
    return () => {
      clearTimeout(turn);
      for (const stop of stops) stop();
    };
  }, [video, durationMs, playhead]);

  return {
    video,
    isPlaying,
    /** Until somebody starts it. */
    isResting,
    playhead,
    pause: () => video.pause(),
    togglePlay() {
      if (isPlaying) return video.pause();
      const { start, end } = kept.current;
      if (video.state().position * 1000 >= end - NEAR_END_MS)
        video.seekTo(start / 1000);
      video.play();
    },
    /** While a finger moves a handle, the picture shows where it is. */
    hold() {
      setIsHeld(true);
      video.pause();
      video.setSeeking(true);
    },
    show: (ms: number) => video.seekTo(ms / 1000),
    release(window: TrimWindow) {
      setIsHeld(false);
      kept.current = window;
      video.setSeeking(false);
      video.seekTo(window.start / 1000);
      video.play();
    },
  };
}
