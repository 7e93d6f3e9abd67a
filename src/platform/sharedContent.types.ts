export type SharedFile = {
  /** Where the system has it; the application may read it for now. */
  uri: string;
  name: string;
  mimeType: string;
  /** 0 when not reported. */
  size: number;
};

/** What another application, or a drop on the page, hands over. */
export type SharedContent = {
  text: string | null;
  subject: string | null;
  files: SharedFile[];
  /** How many files were refused because they are the application's own. */
  blocked: number;
  /** Pasted, which is meant for the open chat. */
  isPasted?: boolean;
};

export interface SharedContentSource {
  /** What waits, once; null when nothing does. */
  takeAsync(): Promise<SharedContent | null>;
  /** Something new waits. Returns the function that ends it. */
  onShare(listener: () => void): () => void;
}
