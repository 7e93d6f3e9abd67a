import { Linking, PermissionsAndroid } from 'react-native';

import type {
  Permission,
  PermissionState,
  Permissions,
} from './permissions.types';

type Capability = {
  read: () => Promise<PermissionState>;
  request: () => Promise<PermissionState>;
};

// Each package is loaded when its permission is first needed.
const capabilities: Record<Permission, () => Promise<Capability>> = {
  async microphone() {
    const audio = await import('expo-audio');
    return {
      read: audio.getRecordingPermissionsAsync,
      request: audio.requestRecordingPermissionsAsync,
    };
  },
  async camera() {
    const picker = await import('expo-image-picker');
    return {
      read: () => picker.getCameraPermissionsAsync(),
      request: () => picker.requestCameraPermissionsAsync(),
    };
  },
  async gallery() {
    const { photoLibrary } = await import('./photoLibrary');
    return {
      read: photoLibrary.readAccessAsync,
      request: photoLibrary.requestAccessAsync,
    };
  },
  async location() {
    const location = await import('expo-location');
    return {
      read: () => location.getForegroundPermissionsAsync(),
      request: () => location.requestForegroundPermissionsAsync(),
    };
  },
  async notifications() {
    const notifications = await import('expo-notifications');
    return {
      read: () => notifications.getPermissionsAsync(),
      request: () => notifications.requestPermissionsAsync(),
    };
  },
};

const forCalls = {
  microphone: 'android.permission.RECORD_AUDIO',
  camera: 'android.permission.CAMERA',
} as const;

export const permissions: Permissions = {
  readAsync: async (permission) => (await capabilities[permission]()).read(),
  requestAsync: async (permission) =>
    (await capabilities[permission]()).request(),
  async requestForCallAsync(needed) {
    const answers = await PermissionsAndroid.requestMultiple(
      needed.map((name) => forCalls[name]),
    );
    return needed.map((name) => {
      const answer = answers[forCalls[name]];
      return {
        granted: answer === 'granted',
        canAskAgain: answer !== 'never_ask_again',
      };
    });
  },
  openSettingsAsync: () => Linking.openSettings(),
};
