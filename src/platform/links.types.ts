export interface Links {
  /**
   * Hands an address to whatever the device opens it with, this application
   * included. Fails when nothing takes it.
   */
  openAsync(url: string): Promise<void>;
  /** Whether anything takes it. Phones answer only for what the manifest names. */
  canOpenAsync(url: string): Promise<boolean>;
}
