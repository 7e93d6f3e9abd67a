export interface PassingPicture {
  /**
   * Where a picture of the network can be drawn from without a copy of it staying in
   * this device's caches, when it is drawn with the cache policy "none".
   */
  openAsync(url: string): Promise<string>;
  /** For an address that isn't drawn any more. */
  close(address: string): void;
}
