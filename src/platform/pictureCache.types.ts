export interface PictureCache {
  /**
   * Where a kept picture can be drawn from, without a wait where the platform
   * allows that. Null when there is no such file.
   */
  openAsync(uri: string): Promise<string | null>;
  /** Forgets pictures of the network and those that are ready to be drawn. */
  clearAsync(): Promise<void>;
}
