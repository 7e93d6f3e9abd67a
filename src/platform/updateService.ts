import * as Updates from 'expo-updates';

import type { UpdateService } from './updateService.types';

export const updateService: UpdateService = {
  isAvailable: Updates.isEnabled && !__DEV__,
  channel: Updates.channel,
  runningUpdateId: Updates.isEmbeddedLaunch ? null : Updates.updateId,
  runningUpdateMadeAt: Updates.createdAt,
  isUpdatePending: () => Updates.latestContext.isUpdatePending,
  onUpdatePending(listener) {
    const subscription = Updates.addUpdatesStateChangeListener(
      ({ context }) => {
        if (context.isUpdatePending) listener();
      },
    );
    return () => subscription.remove();
  },
  async fetchNewerAsync() {
    const found = await Updates.checkForUpdateAsync();
    // Where the first update was taken back, the build's own bundle is to run again.
    if (!found.isAvailable && !found.isRollBackToEmbedded) return false;
    const fetched = await Updates.fetchUpdateAsync();
    return fetched.isNew || fetched.isRollBackToEmbedded;
  },
  setChannel: (channel) =>
    Updates.setUpdateRequestHeadersOverride(
      channel === null ? null : { 'expo-channel-name': channel },
    ),
};
