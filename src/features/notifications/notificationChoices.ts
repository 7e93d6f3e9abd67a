import { create } from 'zustand';

import { readSyncState, writeSyncState } from '../../database/dao/syncStateDao';
import { keptUntilSignOut } from '../../services/keptUntilSignOut';
import { RealtimeManager } from '../../services/RealtimeManager';
import { requireStill, requireUserId } from '../../services/signedInUser';
import { onSignOut } from '../../services/signOutHooks';
import { requireConnection } from '../../store/networkStore';
import {
  getUserSettings,
  type NotificationSettings,
  updateNotificationSettings,
} from '../../sync/userSettingsService';
import { coalesced } from '../../utils/coalesced';
import { setShowMessageText } from './privacy';

const KEY = 'notification_choices';

type Kept = {
  /** What holds on this phone. Null until the account was asked once. */
  settings: NotificationSettings | null;
  /** Chosen here, and the account doesn't know it yet. */
  unsent: Partial<NotificationSettings>;
};

const NOTHING: Kept = { settings: null, unsent: {} };

type Choices = Kept & {
  /** The account couldn't be asked or told just now. */
  failed: boolean;
};

export const useNotificationChoices = create<Choices>()(() => ({
  ...NOTHING,
  failed: false,
}));

onSignOut(() => useNotificationChoices.setState({ ...NOTHING, failed: false }));

const stored = keptUntilSignOut(async () => {
  const text = await readSyncState(KEY);
  if (text) useNotificationChoices.setState(JSON.parse(text) as Kept);
});

async function keep(change: (kept: Kept) => Kept): Promise<void> {
  useNotificationChoices.setState(change);
  const { settings, unsent } = useNotificationChoices.getState();
  if (settings) setShowMessageText(settings.preview);
  await writeSyncState(KEY, JSON.stringify({ settings, unsent }));
}

/** Without what the account has been told, unless it was changed again since. */
const without = (
  unsent: Kept['unsent'],
  sent: Kept['unsent'],
): Kept['unsent'] =>
  Object.fromEntries(
    Object.entries(unsent).filter(
      ([name, value]) => sent[name as keyof NotificationSettings] !== value,
    ),
  );

const isEmpty = (unsent: Kept['unsent']) => Object.keys(unsent).length === 0;

async function exchange(): Promise<void> {
  const userId = requireUserId();
  requireConnection();
  const sent = useNotificationChoices.getState().unsent;
  const { notifications } = isEmpty(sent)
    ? await getUserSettings()
    : await updateNotificationSettings(sent);
  requireStill(userId);
  await keep((kept) => {
    const unsent = without(kept.unsent, sent);
    return { settings: { ...notifications, ...unsent }, unsent };
  });
}

/** Tells the account what was chosen here and takes what other phones chose. */
export const syncNotificationChoices = coalesced(async () => {
  useNotificationChoices.setState({ failed: false });
  try {
    await stored.get();
    await exchange();
  } catch (error) {
    useNotificationChoices.setState({ failed: true });
    throw error;
  }
});

/** Holds here at once, also offline. */
export async function chooseNotifications(
  change: Partial<NotificationSettings>,
): Promise<void> {
  await keep(({ settings, unsent }) => ({
    settings: settings && { ...settings, ...change },
    unsent: { ...unsent, ...change },
  }));
  await syncNotificationChoices();
}

const sync = () => {
  syncNotificationChoices().catch(() => undefined); // Tried again when joined.
};

/** Whatever was chosen offline goes out when there is a way to the server. */
export function followNotificationChoices(): () => void {
  sync();
  return RealtimeManager.onJoined(() => {
    if (useNotificationChoices.getState().failed) sync();
  });
}
