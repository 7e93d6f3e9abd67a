import { create } from 'zustand';

type Onboarding = {
  /** Set-up is done and the address book wasn't asked for yet. */
  findFriendsPending: boolean;
  setFindFriendsPending: (findFriendsPending: boolean) => void;
};

export const useOnboardingStore = create<Onboarding>()((set) => ({
  findFriendsPending: false,
  setFindFriendsPending: (findFriendsPending) => set({ findFriendsPending }),
}));
