export interface VideoFrames {
  /**
   * Writes what the video shows at that moment, or at its end when it is
   * shorter, as a JPEG file.
   */
  saveJpegAsync(videoUri: string, atMs: number): Promise<string>;
}
