import { create } from 'zustand';

import { noteFirstChats } from '../../../database/dao/conversationPreviewsDao';
import { listChatsWithoutPeer } from '../../../database/dao/conversationsDao';
import type { ConversationPreview } from '../../../database/records';
import { useAuthStore } from '../../../services/authStore';
import { onChatsChanged } from '../../../services/chatChanges';
import { useChatLockStore } from '../../../services/chatLock';
import { untilChatStands, whenCalm } from '../../../services/chatOpening';
import { noteFirstFaces } from '../../../services/faces';
import { onPeopleChanged } from '../../../services/peopleChanges';
import { perfMark, perfMarkOnce } from '../../../services/perfLog';
import { signedInUserId } from '../../../services/signedInUser';
import { onSignOut } from '../../../services/signOutHooks';
import { askForBadges } from '../../../services/verifiedPeople';
import { useUnreadBadgeStore } from '../../../store/unreadBadgeStore';
import { catchUpAllConversations } from '../../../sync/catchUp';
import { warmChats } from '../../../sync/chatWarmup';
import {
  getConversationPreviews,
  resolveDirectChatPeers,
  syncMyMuteSettings,
} from '../../../sync/conversationStore';
import { syncConversations } from '../../../sync/conversationSync';
import {
  finishFirstCatchUp,
  type FirstCatchUp,
  noteFirstCatchUp,
  openFirstCatchUp,
  useFirstCatchUp,
} from '../../../sync/firstCatchUp';
import { loadStandings } from '../../../sync/standing';
import { coalesced } from '../../../utils/coalesced';
import { reuseItems } from '../../../utils/reuse';
import { shared } from '../../../utils/shared';
import { listenForTyping } from './listTyping';
import { useInSightStore } from './inSight';
import { placeChats } from './placeChats';

/** What comes in a burst, like receipts, is drawn together. */
const SETTLING_MS = 500;
/** Nobody follows so many chats that change places more often than this. */
const MANY = 5;
const MANY_SETTLING_MS = 1_000;
/** Those that anybody looks at. */
const NEWEST = 50;
const REFRESH_EVERY_MS = 30_000;
/** No chat is read ahead while the list still changes: it would be for nothing. */
const CALM_MS = 1_000;
/** The list was scrolled, and a finger may still go on. */
const STILL_MS = 100;

type ChatList = {
  /** In their order. Archived and locked chats are among them. */
  chats: ConversationPreview[];
  /** Nobody knows yet whether there are any. */
  isLoading: boolean;
  /** What the phone knew as it read them. */
  firstCatchUp: FirstCatchUp;
};

const UNKNOWN: ChatList = {
  chats: [],
  isLoading: true,
  firstCatchUp: 'done',
};

/** What every list of chats on the screen draws. */
export const useChatListStore = create<ChatList>()(() => UNKNOWN);

const idOf = ({ id }: ConversationPreview) => id;
const idsOf = (chats: ConversationPreview[]) => chats.map(idOf);

/** On a new phone all chats look alike until their names have come. */
const anyNamed = (chats: ConversationPreview[]) =>
  chats.some(({ titlePending }) => !titlePending);

let lastRead = 0;
let shownRead = 0;

/** Only these chats, where the list holds all others as they are. */
async function read(userId: string, changed?: string[]): Promise<void> {
  const since = performance.now();
  const isWhole = shownRead > 0 && shownRead === lastRead;
  const ids = isWhole ? changed : undefined;
  const turn = (lastRead += 1);
  const firstCatchUp = useFirstCatchUp.getState().state;
  const fresh = await getConversationPreviews(userId, ids && { ids });
  // The first one opens many texts and may end after a newer one.
  if (signedInUserId() !== userId || turn < shownRead) return;
  shownRead = turn;
  const ms = Math.round(performance.now() - since);
  perfMarkOnce('boot', 'chat-list-data', fresh.length);
  perfMark('list', 'previews', `${fresh.length} chats, ${ms} ms`);

  const shown = useChatListStore.getState().chats;
  const chats = reuseItems(
    shown,
    ids ? placeChats(shown, fresh, ids) : fresh,
    idOf,
  );
  useChatListStore.setState(
    anyNamed(chats)
      ? { chats, firstCatchUp, isLoading: false }
      : { chats, firstCatchUp },
  );
  useUnreadBadgeStore
    .getState()
    .setUnreadChats(chats.filter((chat) => chat.unreadCount > 0).length);
}

/** More than a screen shows. */
const FIRST = 12;
let notedFirst = '';

/**
 * The next start shows these before it has read the others. Locked ones are
 * among them, for their folder's row.
 */
async function noteFirst(conversationIds: string[]): Promise<void> {
  const ids = conversationIds.sort();
  if (ids.join() === notedFirst) return;
  notedFirst = ids.join();
  await noteFirstChats(ids);
}

async function showFirst(userId: string): Promise<void> {
  const chats = await getConversationPreviews(userId, 'first');
  if (signedInUserId() !== userId || shownRead > 0 || chats.length === 0)
    return;
  const firstCatchUp = useFirstCatchUp.getState().state;
  useChatListStore.setState({ chats, firstCatchUp, isLoading: false });
}

/** Before the first screen, so that it never stands there without its chats. */
export async function openChatList(userId: string): Promise<void> {
  void useChatLockStore.getState().load();
  // All chats follow, and the server says again how people stand to each other.
  await Promise.allSettled([
    openFirstCatchUp(),
    showFirst(userId),
    loadStandings(),
  ]);
}

/** No locked one may be prepared. */
function openChats(): ConversationPreview[] {
  const { loaded, locked } = useChatLockStore.getState();
  const { chats } = useChatListStore.getState();
  return chats.filter(
    ({ id, archivedAt }) => loaded && !archivedAt && !locked.has(id),
  );
}

let calm: ReturnType<typeof setTimeout> | undefined;

/** Those in sight first: people tap on what they see. */
function warmIn(ms: number): void {
  clearTimeout(calm);
  calm = setTimeout(() => {
    const inSight = new Set(useInSightStore.getState().ids);
    const open = openChats();
    void warmChats([
      ...open.filter(({ id }) => inSight.has(id)),
      ...open.filter(({ id }) => !inSight.has(id)),
    ]);
  }, ms);
}

/** Prepares what is likely to come next. */
async function lookAhead(): Promise<void> {
  await useChatLockStore.getState().load();
  const { locked } = useChatLockStore.getState();
  const open = openChats();
  warmIn(CALM_MS);
  const first = open.slice(0, FIRST);
  noteFirstFaces([
    useAuthStore.getState().profile?.avatarUrl,
    ...first.map(({ avatarUrl }) => avatarUrl),
  ]);
  await noteFirst([...idsOf(first), ...locked]);
}

const findingNames = shared<void>();
const findNames = (userId: string): Promise<void> =>
  findingNames(userId, () => askForNames(userId));

async function askForNames(userId: string): Promise<void> {
  const { chats } = useChatListStore.getState();
  const nameless = new Set([
    ...idsOf(chats.filter(({ titlePending }) => titlePending)),
    ...(await listChatsWithoutPeer()),
  ]);
  if (nameless.size === 0) return;
  if ((await resolveDirectChatPeers([...nameless], userId)) > 0)
    await read(userId);
}

/** Shows what the phone holds by now. */
async function show(userId: string, changed?: string[]): Promise<void> {
  await read(userId, changed);
  lookAhead().catch((error: unknown) =>
    console.warn('[Chats] Could not look ahead:', error),
  );
  void findNames(userId).catch(() => undefined); // Asked again in a while.
}

/** Some changes are announced to nobody, such as whom a chat is with. */
const ALL_WITHIN_MS = 3_000;
let allLater: ReturnType<typeof setTimeout> | undefined;

function cancelAllLater(): void {
  clearTimeout(allLater);
  allLater = undefined;
}

const changed = new Set<string>();
let isAllDue = false;

const reload = coalesced(async () => {
  await untilChatStands();
  const userId = signedInUserId();
  const due = isAllDue ? undefined : [...changed];
  isAllDue = false;
  changed.clear();
  if (!userId) return;
  if (due) allLater ??= setTimeout(() => void reloadChatList(), ALL_WITHIN_MS);
  else cancelAllLater();
  await show(userId, due).catch((error: unknown) =>
    console.warn('[Chats] Local load failed', error),
  );
  const isBurst = due !== undefined && due.length >= MANY;
  const settling = isBurst ? MANY_SETTLING_MS : SETTLING_MS;
  await new Promise((resolve) => setTimeout(resolve, settling));
});

export function reloadChatList(): Promise<void> {
  isAllDue = true;
  return reload();
}

function reloadChats(conversationIds: string[]): void {
  clearTimeout(calm);
  conversationIds.forEach((id) => changed.add(id));
  void reload();
}

const report = (error: unknown) =>
  console.warn('[Chats] Server sync failed:', error);

let refreshedAt = 0;

/** Names, pictures and mutes may have changed without a word to this phone. */
async function refreshNewest(userId: string): Promise<void> {
  refreshedAt = Date.now();
  await untilChatStands();
  const newest = useChatListStore.getState().chats.slice(0, NEWEST);
  const direct = newest.filter(({ kind }) => kind === 'direct');
  await Promise.all([
    resolveDirectChatPeers(idsOf(direct), userId),
    syncMyMuteSettings(idsOf(newest), userId),
  ]);
  await reloadChatList();
}

/** While the list is read for the first time. */
let beginning: Promise<void> | null = null;

/** Somebody comes to look at the list. */
export async function visitChatList(userId: string): Promise<void> {
  await (beginning ?? reloadChatList());
  if (Date.now() - refreshedAt > REFRESH_EVERY_MS)
    await refreshNewest(userId).catch(report);
}

/** Asks the server for everything new. */
export async function syncFromServer(userId: string): Promise<void> {
  noteFirstCatchUp('running');
  try {
    await catchUpAllConversations();
    await refreshNewest(userId);
  } catch (error) {
    noteFirstCatchUp('failed');
    report(error);
  }
}

async function begin(userId: string): Promise<void> {
  try {
    await whenCalm();
    await show(userId);
    askWhoIsVerified();
    if (anyNamed(useChatListStore.getState().chats)) return;
    // A new phone: the account may have many chats all the same.
    const { writtenAt } = await syncConversations();
    if (writtenAt.size === 0) await finishFirstCatchUp();
    await read(userId);
    await findNames(userId).catch(() => undefined); // Asked again in a while.
    await show(userId);
  } finally {
    if (signedInUserId() === userId)
      useChatListStore.setState({ isLoading: false });
  }
}

/** All at once: the rows would ask as they are drawn, some at a time. */
function askWhoIsVerified(): void {
  const { chats } = useChatListStore.getState();
  askForBadges(
    chats.slice(0, NEWEST).flatMap(({ peerUserId }) => peerUserId ?? []),
  );
}

/** Keeps the list as the phone's data is, until the returned function is called. */
export function startChatList(userId: string): () => void {
  askWhoIsVerified();
  beginning = begin(userId)
    .catch(report)
    .finally(() => {
      beginning = null;
    });
  const typing = listenForTyping(userId);
  const followTyping = () =>
    typing.follow(
      useChatListStore.getState().chats,
      useInSightStore.getState().ids,
    );
  const stops = [
    onChatsChanged(reloadChats),
    onPeopleChanged(() => void reloadChatList()),
    useFirstCatchUp.subscribe(() => void reloadChatList()),
    useChatListStore.subscribe(followTyping),
    useInSightStore.subscribe(followTyping),
    // The first ones are read once the start is over.
    useInSightStore.subscribe(({ places }, before) => {
      if (places !== before.places && before.places.length > 0)
        warmIn(STILL_MS);
    }),
    typing.stop,
  ];
  return () => stops.forEach((stop) => stop());
}

onSignOut(() => {
  clearTimeout(calm);
  cancelAllLater();
  refreshedAt = 0;
  shownRead = 0;
  notedFirst = '';
  useChatListStore.setState(UNKNOWN);
  useUnreadBadgeStore.getState().setUnreadChats(0);
});
