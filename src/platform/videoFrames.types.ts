export interface VideoFrames {
  /**
   * Writes what the video shows at that moment, or at its end when it is
   * shorter, as a JPEG file.
   */
  saveJpegAsync(videoUri: string, atMs: number): Promise<string>;
  /**
   * The same for many moments in one go, as small pictures of that height; null
   * for what can't be read.
   */
  saveStillsAsync(
    videoUri: string,
    atMs: number[],
    height: number,
  ): Promise<(string | null)[]>;
}
