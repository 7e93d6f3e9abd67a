/** What a phone leaves to each application that plays. */
export interface PhoneSound {
  /**
   * What plays has to stop: its headphones came out, so that it would go on aloud, or
   * the person has left. Returns what ends it.
   */
  onMustStop(listener: () => void): () => void;
}
