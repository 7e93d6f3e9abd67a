import type { ViewProps } from 'react-native';

export type Stillness = {
  /** For the view around everything. */
  noteTouches: Pick<ViewProps, 'onTouchStart' | 'onTouchEnd' | 'onTouchCancel'>;
  /** For how long nobody has moved what is on the screen. */
  stillFor: () => number;
};
