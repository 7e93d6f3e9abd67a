import { useEffect, useState } from 'react';

import { appState } from '../../platform/appState';
import { permissions } from '../../platform/permissions';
import { qrCamera } from '../../platform/qrCamera';
import type { CameraAccess } from '../../platform/qrCamera.types';
import { withAppLockHeld } from '../../services/appLockHold';

/** Null until it is known. Follows what the person changes in the settings. */
export function useCameraAccess() {
  const [access, setAccess] = useState<CameraAccess | null>(null);

  useEffect(() => {
    let isOpen = true;
    const read = () =>
      qrCamera.readAccessAsync().then(
        (answer) => isOpen && setAccess(answer),
        () => isOpen && setAccess('askable'),
      );
    void read();
    const stop = appState.onChange((visibility) => {
      if (visibility === 'active') void read();
    });
    return () => {
      isOpen = false;
      stop();
    };
  }, []);

  return {
    access,
    allow: () =>
      withAppLockHeld(qrCamera.requestAccessAsync).then(setAccess, () =>
        setAccess('none'),
      ),
    openSettings: () => permissions.openSettingsAsync().catch(() => undefined),
    noteFailure: () => setAccess('none'),
  };
}
