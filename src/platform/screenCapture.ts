import {
  allowScreenCaptureAsync,
  preventScreenCaptureAsync,
} from 'expo-screen-capture';

import type { ScreenCapture } from './screenCapture.types';

const TAG = 'ovu-wendral';

export const screenCapture: ScreenCapture = {
  canPrevent: true,
  preventAsync: () => preventScreenCaptureAsync(TAG),
  allowAsync: () => allowScreenCaptureAsync(TAG),
};
