export type Permission =
  | 'microphone'
  | 'camera'
  /** Reading and writing, not only adding. */
  | 'gallery'
  /** While the application is in use. */
  | 'location'
  | 'notifications';

export type PermissionState = {
  granted: boolean;
  /** Whether the system would still show its own dialog. */
  canAskAgain: boolean;
};

export interface Permissions {
  /** Never asks. */
  readAsync(permission: Permission): Promise<PermissionState>;
  requestAsync(permission: Permission): Promise<PermissionState>;
  /** One request for what a call needs; answers in the order asked. */
  requestForCallAsync(
    permissions: ('microphone' | 'camera')[],
  ): Promise<PermissionState[]>;
  /** The application's own page in the system settings. */
  openSettingsAsync(): Promise<void>;
}
