type InPlace = {
  read(bytes: Uint8Array, options: { at: number }): number;
  write(bytes: Uint8Array, options: { at: number }): number;
  truncate(size: number): void;
  close(): void;
};
/** The compiler knows it only for workers. */
type Handle = FileSystemFileHandle & {
  createSyncAccessHandle?: (options: {
    mode: 'readwrite' | 'read-only';
  }) => Promise<InPlace>;
};

/**
 * The quick way to a file, many times as fast as any other. Null in the page,
 * which doesn't have it, and while somebody else writes the file.
 */
export async function openInPlace(
  handle: Handle,
  mode: 'readwrite' | 'read-only',
): Promise<InPlace | null> {
  if (!handle.createSyncAccessHandle) return null;
  return handle.createSyncAccessHandle({ mode }).catch(() => null);
}
