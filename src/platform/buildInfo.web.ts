import { expo } from '../../app.json';
import type { BuildInfo } from './buildInfo.types';

export const buildInfo: BuildInfo = {
  version: expo.version,
  buildNumber: null,
  system: 'web',
  deviceName: 'Browser',
};
