import type { ReactNode } from 'react';

/**
 * "inSettings": refused for good, until the person allows it there. "none": no
 * camera, or no way left to ask for it.
 */
export type CameraAccess = 'granted' | 'askable' | 'inSettings' | 'none';

export interface QrCamera {
  /** Never asks. */
  readAccessAsync(): Promise<CameraAccess>;
  requestAccessAsync(): Promise<CameraAccess>;
  /** What the back camera sees, as large as what it stands in. */
  View: (props: {
    /** Called again and again while a code is in sight. */
    onRead: (text: string) => void;
    /** The camera doesn't open. */
    onFailure: () => void;
  }) => ReactNode;
  /** Null when no code is found in the picture. */
  readPictureAsync(uri: string): Promise<string | null>;
}
