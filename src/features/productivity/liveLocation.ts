/** Where this phone is, for one chat and until a chosen time. */
export type ActiveLiveLocation = {
  conversationId: string;
  /** Also tells it from earlier ones in the same chat. */
  expiresAt: string;
};

/** Ends one that runs. Its errors are to be shown. */
export const startLiveLocation: (
  conversationId: string,
  minutes: number,
) => Promise<ActiveLiveLocation> = async () => {
  throw new Error('Not there yet.');
};
export const stopActiveLiveLocation: () => Promise<void> = async () =>
  undefined;
export const getActiveLiveLocation: () => ActiveLiveLocation | null = () =>
  null;
/** Hears at once how it stands, and of every change. */
export const subscribeToLiveLocation = (
  listener: (active: ActiveLiveLocation | null) => void,
): (() => void) => {
  listener(null);
  return () => undefined;
};
