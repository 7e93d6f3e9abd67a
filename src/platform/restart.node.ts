let restarts = 0;

/** For tests: how often the application asked to be loaded anew. */
export const restartCount = () => restarts;

export async function restartRuntime(): Promise<void> {
  restarts += 1;
}
