import type { Status, StatusAuthor } from './status';

type Read<T> = (userId: string) => Promise<T>;

/** The newest first. */
export const getMyStatuses: Read<Status[]> = async () => [];

/** The oldest first, as they are watched. */
export const getStatusesForAuthor: Read<Status[]> = async () => [];

/** What is known of them without asking; null when nothing is. */
export const getCachedStatusesForAuthor: (
  authorId: string | undefined,
) => Status[] | null = () => null;

/** So that the first few of these authors open at once. */
export const warmStatuses: (authorIds: string[]) => Promise<void> = async () =>
  undefined;

/** Everybody but this user, the author of the newest status first. */
export const getStatusAuthors: Read<StatusAuthor[]> = async () => [];
