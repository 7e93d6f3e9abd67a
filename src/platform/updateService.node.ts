import type { UpdateService } from './updateService.types';

let channel = 'own';

/** For tests: the channels on which a newer bundle waits, and those asked for one. */
export const makers = {
  published: new Set<string>(),
  asked: [] as string[],
};

export const updateService: UpdateService = {
  isAvailable: true,
  channel: null,
  runningUpdateId: null,
  runningUpdateMadeAt: null,
  isUpdatePending: () => false,
  onUpdatePending: () => () => undefined,
  async fetchNewerAsync() {
    makers.asked.push(channel);
    return makers.published.delete(channel);
  },
  setChannel(name) {
    channel = name ?? 'own';
  },
};
