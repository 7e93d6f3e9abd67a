import type { UpdateService } from './updateService.types';

/** A page is always the newest one when it is loaded. */
export const updateService: UpdateService = {
  isAvailable: false,
  channel: null,
  runningUpdateId: null,
  runningUpdateMadeAt: null,
  isUpdatePending: () => false,
  onUpdatePending: () => () => undefined,
  fetchNewerAsync: async () => false,
  setChannel: () => undefined,
};
