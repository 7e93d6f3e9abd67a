import { digest } from '../../../platform/digest';

/** What lies in one composer: shared again, it changes the status that it became. */
export type StatusDraft = { readonly id: string };

export const newStatusDraft = (): StatusDraft => ({ id: digest.randomUUID() });

/** Its composer closes unshared: what it is sharing stops, and appears nowhere. */
export const dropStatusDraft: (draft: StatusDraft) => void = () => undefined;
