const STEP_SECONDS = 5;

type Moment = {
  label: string;
  /** Both in seconds. */
  position: number;
  duration: number;
  onStep: (seconds: number) => void;
  step?: number;
};

/** For a view that takes a finger to a moment: screen readers and keys do it too. */
export function timeSlider({
  label,
  position,
  duration,
  onStep,
  step = STEP_SECONDS,
}: Moment) {
  return {
    role: 'slider',
    tabIndex: 0,
    'aria-label': label,
    'aria-valuemin': 0,
    'aria-valuemax': Math.floor(duration),
    'aria-valuenow': Math.floor(position),
    accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
    onAccessibilityAction({ nativeEvent }: Action) {
      const isOnwards = nativeEvent.actionName === 'increment';
      onStep(isOnwards ? step : -step);
    },
    // Only browsers have this event on a view.
    onKeyDown({ key }: { key: string }) {
      if (key === 'ArrowRight') onStep(step);
      if (key === 'ArrowLeft') onStep(-step);
    },
  } as const;
}

type Action = { nativeEvent: { actionName: string } };
