export type BuildInfo = {
  /** The version that people see; null when the build doesn't say. */
  version: string | null;
  /** The store's number of the build. */
  buildNumber: string | null;
  /** What it runs on, with the system's level. */
  system: string;
  /** How the device names itself; null when it doesn't. */
  deviceName: string | null;
};
