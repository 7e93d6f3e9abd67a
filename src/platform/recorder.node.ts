import { files } from './files.node';
import type { Recorder } from './recorder.types';

/** Nothing is heard here: any file stands for what was said. */
export const recorder: Recorder = {
  async startAsync(uri) {
    const since = Date.now();
    const duration = () => Date.now() - since;
    await files.writeAsync(uri, 'sound');
    return {
      duration,
      finish: () => ({
        durationMs: duration(),
        levels: [-30],
        makeAsync: async () => undefined,
      }),
      discardAsync: () => files.removeAsync(uri),
    };
  },
  recoverAsync: async (uri) =>
    (await files.infoAsync(uri)) && { durationMs: 5_000, levels: [-30] },
  removeAsync: files.removeAsync,
};
