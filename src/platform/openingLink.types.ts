export interface OpeningLink {
  /**
   * The link that somebody has opened the application with last, once: null when it was
   * followed before. `given`: what the router knows, where the device doesn't say.
   */
  take(given: string): string | null;
}
