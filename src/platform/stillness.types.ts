import type { ViewProps } from 'react-native';

export type Stillness = {
  /** For the view around everything. */
  noteTouches: Pick<ViewProps, 'onTouchStart' | 'onTouchEnd'>;
  /** For how long nobody has moved what is on the screen. */
  stillFor: () => number;
};
