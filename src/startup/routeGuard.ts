import type { Href } from 'expo-router';

export type GuardState = {
  /** False until the saved sign-in is restored and the router can move. */
  isStarted: boolean;
  /** Of the route that is open. */
  segments: string[];
  /** They have come to their chats before. */
  isInside: boolean;
  isInACall: boolean;
  /** Null when nobody is signed in. */
  account: {
    /** The slot's data belongs to the user. */
    isPrepared: boolean;
    /** The own profile was asked for, with or without success. */
    isProfileLoaded: boolean;
    /** A new account without a name and a username. */
    needsSetup: boolean;
    /** It signs in with a password so far, and may be asked for a number. */
    needsPhone: boolean;
    restoreOffer: 'unknown' | 'pending' | 'none';
    /** Set up just now, and the address book wasn't asked for yet. */
    findFriendsPending: boolean;
  } | null;
};

/** `wait`: too early to tell; nothing may be shown yet. */
export type GuardDecision = 'wait' | 'stay' | { goTo: Href };

/** Where people sign in; the others of their group belong to an account. */
const SIGN_IN = ['login', 'verify', 'legacy-login', 'recover'];
const ADDS_PHONE = ['link-phone', 'verify'];

/** A backup that was found late waits until nothing is interrupted. */
const isBusy = ({ segments, isInside, isInACall }: GuardState): boolean =>
  isInside &&
  segments[0] === '(app)' &&
  (isInACall || segments[1] !== '(tabs)');

/** Where a person has to be. The first rule that applies decides. */
export function decideRoute(state: GuardState): GuardDecision {
  const { isStarted, segments, account } = state;
  const [group] = segments;
  const place = segments.at(-1) ?? '';
  if (!isStarted) return 'wait';
  if (!account) return SIGN_IN.includes(place) ? 'stay' : { goTo: '/login' };
  if (!account.isPrepared) return 'wait';
  // Known from the last start, it needs no answer of the server.
  if (account.needsSetup)
    return place === 'profile-setup' ? 'stay' : { goTo: '/profile-setup' };
  if (!account.isProfileLoaded) return 'wait';
  if (account.needsPhone)
    return ADDS_PHONE.includes(place) ? 'stay' : { goTo: '/link-phone' };
  if (account.restoreOffer === 'unknown') return 'wait';
  if (account.restoreOffer === 'pending' && !isBusy(state))
    return place === 'restore-backup' ? 'stay' : { goTo: '/restore-backup' };
  if (account.findFriendsPending && place !== 'find-friends')
    return { goTo: '/find-friends?next=chats' };
  return group === '(app)' ? 'stay' : { goTo: '/chats' };
}
