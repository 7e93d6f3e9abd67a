/** What a page leaves for itself, for when the person loads it anew. */
export interface ReloadNote {
  /** Null takes it back. */
  leave(note: string | null): void;
  /** Null where the page at this address wasn't loaded anew, but opened. */
  read(): string | null;
}
