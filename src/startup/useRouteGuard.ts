import {
  useRootNavigationState,
  useRouter,
  useSegments,
  useUnstableGlobalHref,
} from 'expo-router';
import { useEffect, useRef } from 'react';

import { usePhoneLinkPromptStore } from '../features/auth/phoneLinkPrompt';
import { useRestoreOfferStore } from '../features/backup/restoreOfferStore';
import { useAuthStore } from '../services/authStore';
import { inACall } from '../services/callActivity';
import { useOnboardingStore } from '../store/onboardingStore';
import { keepForLater } from './incomingLinks';
import { decideRoute, type GuardDecision } from './routeGuard';
import { useStartupStore } from './startupStore';

/** Keeps the person where they have to be, and says whether they are there. */
export function useRouteGuard(): GuardDecision {
  const router = useRouter();
  const isRouterReady = useRootNavigationState()?.key !== undefined;
  const segments: string[] = useSegments();
  const place = useUnstableGlobalHref();
  const { booted, preparedFor, isInside } = useStartupStore();
  const userId = useAuthStore((state) => state.session?.user.id);
  const needsSetup = useAuthStore(
    (state) => state.profile?.needsSetup === true,
  );
  const hasPhone = useAuthStore((state) => Boolean(state.session?.user.phone));
  const isAskedForPhone = !usePhoneLinkPromptStore((state) => state.dismissed);
  const restoreOffer = useRestoreOfferStore((state) => state.status);
  const { findFriendsPending, setFindFriendsPending } = useOnboardingStore();
  const profileLoadedFor = useAuthStore((state) => state.profileLoadedFor);

  useEffect(() => {
    useStartupStore.setState({ hasScreens: isRouterReady });
    return () => useStartupStore.setState({ hasScreens: false });
  }, [isRouterReady]);

  // Whoever takes a call is asked about a backup afterwards.
  const takesCall = segments.at(-1) === 'call-action';
  useEffect(() => {
    if (takesCall) useRestoreOfferStore.getState().postpone();
  }, [takesCall]);

  // The gallery of controls, which only development builds have.
  const isFree = __DEV__ && segments[0] === 'gallery';
  const decided = decideRoute({
    // On a phone the router knows no place before it has drawn the first screen. Leading
    // there then would go over what was opened meanwhile.
    isStarted: booted && isRouterReady && place !== '',
    segments,
    isInside,
    isInACall: inACall(),
    account: userId
      ? {
          isPrepared: preparedFor === userId,
          isProfileLoaded: profileLoadedFor === userId,
          needsSetup,
          needsPhone: !hasPhone && isAskedForPhone,
          restoreOffer,
          findFriendsPending,
        }
      : null,
  });

  const decision = isFree && booted ? 'stay' : decided;
  const target = typeof decision === 'object' ? decision.goTo : null;
  // Whoever is signed out there takes it along.
  const opened = useRef({ place, userId });
  useEffect(() => {
    if (userId || opened.current.place !== place)
      opened.current = { place, userId };
  }, [place, userId]);
  useEffect(() => {
    if (target === null) return;
    keepForLater(place, opened.current.userId ?? null);
    router.replace(target);
  }, [router, target, place]);

  // Offered once: from there the person may go where they like.
  const isOffered = segments.at(-1) === 'find-friends';
  useEffect(() => {
    if (isOffered) setFindFriendsPending(false);
  }, [isOffered, setFindFriendsPending]);
  return decision;
}
