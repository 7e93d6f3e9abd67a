/** Something that the person who starts the server can put right. */
export class BackendError extends Error {
  constructor(message: string, cause?: unknown) {
    super(message, { cause });
    this.name = 'BackendError';
  }
}
