import { CameraView, scanFromURLAsync } from 'expo-camera';
import { StyleSheet } from 'react-native';

import { permissions } from './permissions';
import type { PermissionState } from './permissions.types';
import type { CameraAccess, QrCamera } from './qrCamera.types';

const accessOf = ({ granted, canAskAgain }: PermissionState): CameraAccess =>
  granted ? 'granted' : canAskAgain ? 'askable' : 'inSettings';

export const qrCamera: QrCamera = {
  readAccessAsync: () => permissions.readAsync('camera').then(accessOf),
  requestAccessAsync: () => permissions.requestAsync('camera').then(accessOf),
  View: ({ onRead, onFailure }) => (
    <CameraView
      facing="back"
      barcodeScannerSettings={{ barcodeTypes: ['qr'] }}
      onBarcodeScanned={({ data }) => onRead(data)}
      onMountError={onFailure}
      style={StyleSheet.absoluteFill}
    />
  ),
  async readPictureAsync(uri) {
    const [code] = await scanFromURLAsync(uri, ['qr']);
    return code?.data ?? null;
  },
};
