/** What a page leaves for itself, for when the person loads it anew. */
export interface ReloadNote {
  /** Null takes it back. */
  leave(note: string | null): void;
  /** Once. Null where the page wasn't loaded anew just now, but opened. */
  take(): string | null;
}
