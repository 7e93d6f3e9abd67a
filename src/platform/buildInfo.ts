import * as Application from 'expo-application';
import * as Device from 'expo-device';
import { Platform } from 'react-native';

import type { BuildInfo } from './buildInfo.types';

export const buildInfo: BuildInfo = {
  version: Application.nativeApplicationVersion,
  buildNumber: Application.nativeBuildVersion,
  system: `${Platform.OS} ${Platform.Version}`,
  deviceName: Device.deviceName ?? Device.modelName,
};
