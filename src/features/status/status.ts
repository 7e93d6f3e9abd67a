import { serverNow } from '../../services/serverClock';

export type StatusKind = 'text' | 'emoji' | 'image' | 'video';

/** Who sees a status: the author's contacts, or those chosen among them. */
export type StatusAudience = 'everyone' | 'close_friends' | 'only' | 'except';

/** Words or an emoji on a photo. */
export type StatusOverlay = {
  type: 'text' | 'emoji';
  value: string;
  /** Of its middle, as parts of the photo's area, from its upper left corner. */
  x: number;
  y: number;
  /** Of the letters, where that area is 400 wide. */
  size: number;
  /** Like "#FFFFFF". */
  color: string;
  /** Degrees, clockwise. */
  rotation: number;
};

/** One moment that somebody shares for a day. */
export type Status = {
  id: string;
  authorId: string;
  /** As the author is called on this phone. */
  authorName: string;
  kind: StatusKind;
  /** The words, the emoji, or what is said with a photo or video. */
  content: string;
  /** Signed: good for an hour. */
  mediaUrl: string | null;
  mediaPath: string | null;
  createdAt: string;
  expiresAt: string;
  audience: StatusAudience;
  pollQuestion: string | null;
  pollOptions: unknown;
  overlays: StatusOverlay[];
};

/** All but the link, which is signed when somebody is about to watch. */
export type ListedStatus = Omit<Status, 'mediaUrl'>;

/** Until the end that the server gave it. */
export const isLive = (
  { expiresAt }: Pick<Status, 'expiresAt'>,
  now = serverNow(),
): boolean => Date.parse(expiresAt) > now.getTime();

export type StatusAuthor = {
  authorId: string;
  authorName: string;
  /** As stored. */
  avatarUrl: string | null;
  /** The newest first. */
  statuses: (ListedStatus & { isSeen: boolean })[];
  latestAt: string;
  /** How many of them this phone hasn't shown. */
  unseen: number;
};

export const withSeen = (statuses: ListedStatus[], seen: Set<string>) =>
  statuses.map((status) => ({ ...status, isSeen: seen.has(status.id) }));

/** Those who share something now, by what of it is live. */
export const liveAuthors = (
  authors: Pick<StatusAuthor, 'avatarUrl' | 'statuses'>[],
): StatusAuthor[] =>
  authors.flatMap(({ avatarUrl, ...shared }) => {
    const statuses = shared.statuses.filter((status) => isLive(status));
    const [latest] = statuses;
    if (!latest) return [];
    const { authorId, authorName, createdAt: latestAt } = latest;
    const unseen = statuses.filter(({ isSeen }) => !isSeen).length;
    return { authorId, authorName, avatarUrl, statuses, latestAt, unseen };
  });

export type StatusViewer = {
  userId: string;
  name: string;
  /** As stored. */
  avatarUrl: string | null;
  viewedAt: string;
};

export type Hearts = { count: number; mine: boolean };

export type StoryPoll = {
  /** How many there are for each option. */
  votes: number[];
  /** The option that this user chose. */
  myVote: number | null;
  visible: boolean;
};
