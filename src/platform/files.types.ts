export type FileInfo = { size: number; modifiedAt: number };

export interface FileWriter {
  write(bytes: Uint8Array): Promise<void>;
  /** Only a closed file is complete. */
  close(): Promise<void>;
}

export type TransferOptions = {
  headers?: Record<string, string>;
  onProgress?: (done: number, total: number) => void;
  signal?: AbortSignal;
};

/**
 * The application's own files, and reading those that were picked or shared. Places
 * are URIs; folders end with a slash.
 */
export interface Files {
  documentsFolder: string;
  cacheFolder: string;
  /** Null when there is no file. */
  infoAsync(uri: string): Promise<FileInfo | null>;
  readTextAsync(uri: string): Promise<string>;
  readBytesAsync(uri: string): Promise<Uint8Array>;
  /**
   * Pieces of at most the given size, one in memory at a time: what a piece
   * holds is gone when the next is asked for. `from`: where in the file to begin.
   * Fails where another application only hands over the whole, as some clouds do.
   */
  readPieces(
    uri: string,
    pieceBytes: number,
    from?: number,
  ): AsyncIterable<Uint8Array>;
  /** Makes missing folders; replaces what is there. */
  writeAsync(uri: string, content: string | Uint8Array): Promise<void>;
  openWriterAsync(uri: string): Promise<FileWriter>;
  copyAsync(from: string, to: string): Promise<void>;
  /** What was picked in a browser keeps the address that it is drawn with. */
  moveAsync(from: string, to: string): Promise<void>;
  /** A file or a whole folder; a missing one is no error. */
  removeAsync(uri: string): Promise<void>;
  /** Names in a folder; none when it is missing. */
  listAsync(folder: string): Promise<string[]>;
  /** Of the files that lie directly in a folder. */
  usageAsync(folder: string): Promise<{ bytes: number; files: number }>;
  /** An address that picture and video views can draw. */
  viewAddressAsync(uri: string): Promise<string>;
  /** The same without a wait; null while it hasn't been asked for. */
  viewAddress(uri: string): string | null;
  /** Sends the raw bytes as the body of a POST. */
  uploadAsync(
    uri: string,
    url: string,
    options?: TransferOptions,
  ): Promise<{ status: number; body: string }>;
  /** The file appears only when it arrived whole. */
  downloadAsync(
    url: string,
    uri: string,
    options?: TransferOptions,
  ): Promise<{ status: number }>;
}
