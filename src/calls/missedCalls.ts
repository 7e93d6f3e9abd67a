/** Counts anew how many calls were missed since the person last looked. */
export async function refreshMissedCallsBadge(): Promise<void> {}

export async function markMissedCallsSeen(): Promise<void> {}
