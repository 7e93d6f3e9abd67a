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
    const { isAvailable } = await Updates.checkForUpdateAsync();
    return isAvailable && (await Updates.fetchUpdateAsync()).isNew;
  },
  setChannel: (channel) =>
    Updates.setUpdateRequestHeadersOverride(
      channel === null ? null : { 'expo-channel-name': channel },
    ),
};
