import { router, useNavigationContainerRef } from 'expo-router';
import { useEffect } from 'react';

import { noteChatOpens } from './chatOpening';
import { signedInUserId } from './signedInUser';
import { focusedConversation } from './visibleChat';

export type ConversationParams = {
  id: string;
  /** Shown until the chat itself is known. */
  initialName?: string;
  initialAvatar?: string;
  /** What the answer that is begun in the composer refers to. */
  statusReply?: string;
  /** A message to bring into view. */
  focusMessageId?: string;
  /** Any text: it opens with its search. */
  search?: string;
  /** What the viewer was left for, and the message of its photo. */
  mediaAction?: MediaAction;
  mediaMessageId?: string;
  /** "1": it takes what was shared with the application. */
  shared?: string;
};
export type MediaAction = 'reply' | 'forward';

const SCREEN = 'conversation/[id]';
const REOPEN_WITHIN_MS = 15_000;

let navigation: ReturnType<typeof useNavigationContainerRef> | null = null;

/** Called where the screens are, over which chats open. */
export function useScreensForChats(): void {
  const container = useNavigationContainerRef();
  useEffect(() => {
    navigation = container;
  }, [container]);
}

let takenDown: { id: string; userId: string | null; at: number } | null = null;

type Screens = {
  routes: { name: string; state?: Screens }[];
  /** Built, and not opened yet. */
  preloadedRoutes?: { name: string }[];
};

/** Also beneath what lies over it. */
const holds = ({ routes }: Screens, screen: string): boolean =>
  routes.some(
    ({ name, state }) => name === screen || (state && holds(state, screen)),
  );

const isOpen = (screen: string): boolean => {
  const screens = navigation?.getRootState();
  return screens !== undefined && holds(screens, screen);
};

/**
 * The one way to open a chat: it takes the place of the one that is open, with
 * whatever lies over that, and `inPlace` that of the screen on which it was
 * chosen.
 */
export function openConversation(
  params: ConversationParams,
  { inPlace = false } = {},
): void {
  const given = Object.fromEntries(
    Object.entries(params).filter(([, value]) => value !== undefined),
  );
  if (focusedConversation() === params.id) {
    router.setParams(given);
    return;
  }
  noteChatOpens();
  if (isOpen(SCREEN)) openScreen(SCREEN, given, 'POP_TO');
  else if (inPlace) openInPlace(given);
  else openScreen(SCREEN, given);
}

/** A screen that was built for another chat would keep that one. */
function openInPlace(params: object): void {
  const screens = navigation?.getRootState();
  if (screens && isBuilt(screens)) buildScreen(SCREEN, params);
  openScreen(SCREEN, params, 'POP_TO');
}

const buildScreen = (name: string, params: object): void =>
  navigation?.dispatch({ type: 'PRELOAD', payload: { name, params } });

const isBuilt = ({ routes, preloadedRoutes = [] }: Screens): boolean =>
  preloadedRoutes.some(({ name }) => name === SCREEN) ||
  routes.some(({ state }) => state && isBuilt(state));

/** Before anybody opens a chat. Whichever is opened next takes the screen. */
export function buildChatScreen(id: string): void {
  const screens = navigation?.getRootState();
  if (!screens || isBuilt(screens) || isOpen(SCREEN)) return;
  buildScreen(SCREEN, { id });
}

/** The same for what somebody shares. A later one takes its place. */
export const buildStatusScreen = (authorId: string): void =>
  buildScreen('status/[authorId]', { authorId });

/** Not by its address: measured, finding the screen takes a tenth of the time. */
export function openScreen(
  name: string,
  params: object,
  type: 'PUSH' | 'POP_TO' = 'PUSH',
): void {
  navigation?.dispatch({ type, payload: { name, params } });
}

type Listed = { id: string; title: string; avatarUrl: string | null };

/** For a chat that is chosen from a list. */
export const paramsFor = (chat: Listed): ConversationParams => ({
  id: chat.id,
  initialName: chat.title,
  initialAvatar: chat.avatarUrl ?? '',
});

/** A video with everybody of a chat. Nobody watches two. */
export function openWatchTogether(
  params: { id: string; video?: string },
  { inPlace = false } = {},
): void {
  const screen = 'watch/[id]';
  openScreen(screen, params, inPlace || isOpen(screen) ? 'POP_TO' : 'PUSH');
}

/** The page of a person, opened from a chat or elsewhere. */
export const openContact = (userId: string, conversationId?: string): void =>
  openScreen('contact/[id]', { id: userId, conversationId });

const currentScreen = () =>
  (navigation?.getCurrentRoute() as { key: string } | undefined)?.key;

/**
 * For what takes a while and then leads on: whether the person is still on the
 * screen where it began, and hasn't gone somewhere else meanwhile.
 */
export function noteScreen(): () => boolean {
  const here = currentScreen();
  return () => currentScreen() === here;
}

/** The screens are about to be built anew. */
export function noteScreensTakenDown(now = Date.now()): void {
  const id = focusedConversation();
  takenDown = id === null ? null : { id, userId: signedInUserId(), at: now };
}

/** The chat that was open when they were, once, and only shortly after. */
export function takeChatOpenAtRebuild(
  now = Date.now(),
  within = REOPEN_WITHIN_MS,
): string | null {
  const chat = takenDown;
  takenDown = null;
  if (!chat || chat.userId !== signedInUserId()) return null;
  return now - chat.at <= within ? chat.id : null;
}
