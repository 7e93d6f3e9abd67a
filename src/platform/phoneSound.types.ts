/** What a phone leaves to each application that plays or records. */
export interface PhoneSound {
  /**
   * What plays has to stop: its headphones came out, so that it would go on aloud, or
   * the person has left. Returns what ends it.
   */
  onMustStop(listener: () => void): () => void;
  /** Until the returned function is called, other applications are silent. */
  quietOthers(): () => void;
}
