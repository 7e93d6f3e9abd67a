export interface Links {
  /**
   * Hands an address to whatever the device opens it with, this application
   * included. Fails when nothing takes it.
   */
  openAsync(url: string): Promise<void>;
}
