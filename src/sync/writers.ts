import { create } from 'zustand';

import {
  getLocalProfiles,
  getProfileNamesByIds,
} from '../database/dao/profilesDao';
import type { Message } from '../database/records';
import { onPeopleChanged } from '../services/peopleChanges';
import { onSignOut } from '../services/signOutHooks';
import { coalesced } from '../utils/coalesced';
import { sameData } from '../utils/sameData';
import { meetPeople } from './people';

export type Writer = {
  /** Null for somebody whom this phone has not met. */
  name: string | null;
  /** As stored. */
  avatarUrl: string | null;
};

/** By person: whoever wrote something that is shown, or talks in a group call. */
export type Writers = Partial<Record<string, Writer>>;

export const useWritersStore = create<Writers>()(() => ({}));

let signedIn = {};
onSignOut(() => {
  signedIn = {};
  useWritersStore.setState({}, true);
});

async function read(userIds: string[]): Promise<void> {
  const account = signedIn;
  const [names, profiles] = await Promise.all([
    getProfileNamesByIds(userIds),
    getLocalProfiles(userIds),
  ]);
  if (account !== signedIn) return;
  const shown = useWritersStore.getState();
  const news: Writers = {};
  for (const id of userIds) {
    const avatarUrl = profiles.get(id)?.avatarUrl ?? null;
    const writer = { name: names.get(id) ?? null, avatarUrl };
    if (!sameData(shown[id], writer)) news[id] = writer;
  }
  if (Object.keys(news).length > 0) useWritersStore.setState(news);
}

/** Who wrote the messages is known before these are drawn. */
export const readWritersOf = (messages: Message[]): Promise<void> =>
  readWriters(messages.map(({ senderId }) => senderId));

export async function readWriters(userIds: string[]): Promise<void> {
  const known = useWritersStore.getState();
  const fresh = [...new Set(userIds)].filter((id) => !known[id]);
  if (fresh.length === 0) return;
  await read(fresh);
  const strangers = fresh.filter((id) => !useWritersStore.getState()[id]?.name);
  if (strangers.length > 0)
    void meetPeople(strangers).catch(() =>
      // Looked up again the next time.
      useWritersStore.setState(
        Object.fromEntries(strangers.map((id) => [id, undefined])),
      ),
    );
}

const readAgain = coalesced(() =>
  read(Object.keys(useWritersStore.getState())),
);
onPeopleChanged(
  () =>
    void readAgain().catch((error: unknown) =>
      console.warn('[Conversation] Could not read names:', error),
    ),
);
