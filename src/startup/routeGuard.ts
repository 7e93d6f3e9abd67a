import type { Href } from 'expo-router';

export type RouteGroup = '(auth)' | '(app)' | 'start';

export type GuardState = {
  /** Null while the router hasn't told yet. */
  group: RouteGroup | null;
  /** The route's segments, joined by "/". */
  path: string;
  /** Null when nobody is signed in. */
  account: {
    /** The slot's data belongs to the user. */
    isPrepared: boolean;
    /** The own profile was asked for, or is known well enough. */
    isProfileKnown: boolean;
    needsSetup: boolean;
  } | null;
};

/**
 * Where the person has to be instead of where they are; null to let them stay.
 * The first rule that applies decides.
 */
export function routeFor({ group, account }: GuardState): Href | null {
  if (group === null) return null;
  if (!account) return group === '(auth)' ? null : '/login';
  if (!account.isPrepared) return null;
  if (!account.isProfileKnown && !account.needsSetup) return null;
  return group === '(app)' ? null : '/chats';
}
