import { create } from 'zustand';

/**
 * Whether the reminder is just leading to the recovery code. No address says so:
 * others could make one.
 */
export const useCodeRequest = create(() => ({ isMade: false }));
