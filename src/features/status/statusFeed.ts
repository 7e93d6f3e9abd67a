import { keepReady } from '../../components/openedPicture';
import { getProfileAvatarsByIds } from '../../database/dao/profilesDao';
import { getSeenStatusIds } from '../../database/dao/seenStatusesDao';
import { t } from '../../i18n';
import { mayAutoDownload } from '../../media/autoDownload';
import { answerOf } from '../../services/serverAnswer';
import { requireStill, requireUserId } from '../../services/signedInUser';
import { onSignOut } from '../../services/signOutHooks';
import { onStatusesChanged } from '../../services/statusChanges';
import { statusMedia } from '../../services/statusPictures';
import { supabase } from '../../services/supabase';
import { requireConnection } from '../../store/networkStore';
import { nullable, oneOf, rowShape, text } from '../../utils/rowShape';
import { parseOverlays } from './parseOverlays';
import {
  isLive,
  liveAuthors,
  type ListedStatus,
  type Status,
  type StatusAuthor,
  withSeen,
} from './status';
import { getAvatars, getKnownNames, getNames } from './statusPeople';

const MOST = 200;
const MOST_WARMED = 4;

/** By author, the newest first. */
type Lists = Map<string, ListedStatus[]>;

/**
 * As the server last told of them. Begun anew with each change: what was asked for
 * before says nothing of now.
 */
let listed: Lists = new Map();

function forget(): void {
  listed = new Map();
}
onStatusesChanged(forget);
onSignOut(forget);

const statusRow = rowShape('status', {
  id: text,
  author_id: text,
  kind: oneOf('text', 'emoji', 'image', 'video'),
  content: text,
  media_path: nullable(text),
  created_at: text,
  expires_at: text,
  audience: nullable(oneOf('everyone', 'close_friends', 'only', 'except')),
  poll_question: nullable(text),
  poll_options: (options: unknown) => options ?? null,
  overlays: parseOverlays,
});

type Whose = { of: string } | { notOf: string } | 'everybody';

/** The newest first. */
async function readStatuses(
  whose: Whose,
  namesOf = getNames,
): Promise<ListedStatus[]> {
  const user = requireUserId();
  const lists = listed;
  requireConnection();
  const request = supabase
    .from('statuses')
    .select(
      'id, author_id, kind, content, media_path, created_at, expires_at, audience, poll_question, poll_options, overlays',
    )
    .order('created_at', { ascending: false })
    .limit(MOST);
  const answer = await (whose === 'everybody'
    ? request
    : 'of' in whose
      ? request.eq('author_id', whose.of)
      : request.neq('author_id', whose.notOf));
  const rows = statusRow.readAll(answerOf(answer));
  const names = await namesOf(rows.map((row) => row.author_id));
  requireStill(user);
  const statuses = rows
    .map((row): ListedStatus => ({
      id: row.id,
      authorId: row.author_id,
      authorName: names.get(row.author_id) ?? t('chat', 'wendralUser'),
      kind: row.kind,
      content: row.content,
      mediaPath: row.media_path,
      createdAt: row.created_at,
      expiresAt: row.expires_at,
      audience: row.audience ?? 'everyone',
      pollQuestion: row.poll_question,
      pollOptions: row.poll_options,
      overlays: row.overlays,
    }))
    .filter((status) => isLive(status));
  keep(lists, whose, statuses);
  return statuses;
}

function keep(lists: Lists, whose: Whose, statuses: ListedStatus[]): void {
  const isAnswered = (authorId: string) =>
    whose === 'everybody' ||
    ('of' in whose ? authorId === whose.of : authorId !== whose.notOf);
  for (const authorId of [...lists.keys()])
    if (isAnswered(authorId)) lists.delete(authorId);
  for (const [authorId, theirs] of byAuthor(statuses))
    lists.set(authorId, theirs);
}

/** The author of the newest status first. */
function byAuthor(statuses: ListedStatus[]): Lists {
  const authors: Lists = new Map();
  for (const status of statuses) {
    const theirs = authors.get(status.authorId);
    if (theirs) theirs.push(status);
    else authors.set(status.authorId, [status]);
  }
  return authors;
}

const withLinks = (statuses: ListedStatus[]): Promise<Status[]> =>
  Promise.all(
    statuses.map(async (status) => ({
      ...status,
      mediaUrl: status.mediaPath && (await statusMedia.get(status.mediaPath)),
    })),
  );

/** The newest first. */
export const getMyStatuses = async (userId: string): Promise<Status[]> =>
  withLinks(await readStatuses({ of: userId }));

/** The oldest first, as they are watched. */
export const getStatusesForAuthor = async (
  authorId: string,
): Promise<Status[]> =>
  (await withLinks(await readStatuses({ of: authorId }))).reverse();

/** What is known of them without asking; null when nothing is. */
export function getCachedStatusesForAuthor(
  authorId: string | undefined,
): Status[] | null {
  const statuses = (listed.get(authorId ?? '') ?? [])
    .filter((status) => isLive(status))
    .map((status) => ({
      ...status,
      mediaUrl: status.mediaPath && statusMedia.peek(status.mediaPath),
    }))
    .reverse();
  const isWhole = statuses.every(
    ({ mediaPath, mediaUrl }) => mediaPath === null || mediaUrl !== null,
  );
  return statuses.length > 0 && isWhole ? statuses : null;
}

/** So that the first few of these authors open at once. */
export async function warmStatuses(authorIds: string[]): Promise<void> {
  await Promise.all(
    authorIds.slice(0, MOST_WARMED).map(async (authorId) => {
      const known = listed.get(authorId);
      await (known
        ? withLinks(known)
        : getStatusesForAuthor(authorId).catch(() => undefined)); // It opens later.
      await warmPhoto(getCachedStatusesForAuthor(authorId)?.[0]);
    }),
  );
}

async function warmPhoto(status: Status | undefined): Promise<void> {
  if (status?.kind !== 'image' || status.mediaPath === null) return;
  const mayFetch = await mayAutoDownload('photos');
  keepReady(status.mediaPath, mayFetch ? status.mediaUrl : null);
}

/** Everybody but this user, the author of the newest status first. */
export const getStatusAuthors = async (
  userId: string,
): Promise<StatusAuthor[]> =>
  authorsOf(await readStatuses({ notOf: userId }), getAvatars);

/**
 * Both for whoever may look later, in one question: people are called and look as
 * this phone knows them. Null when one answer doesn't hold all of it.
 */
export async function getFeedAhead(
  userId: string,
): Promise<{ mine: ListedStatus[]; authors: StatusAuthor[] } | null> {
  const statuses = await readStatuses('everybody', getKnownNames);
  if (statuses.length === MOST) return null;
  const isMine = ({ authorId }: ListedStatus) => authorId === userId;
  return {
    mine: statuses.filter(isMine),
    authors: await authorsOf(
      statuses.filter((status) => !isMine(status)),
      getProfileAvatarsByIds,
    ),
  };
}

async function authorsOf(
  statuses: ListedStatus[],
  avatarsOf: typeof getAvatars,
): Promise<StatusAuthor[]> {
  const authors = byAuthor(statuses);
  const [seen, avatars] = await Promise.all([
    getSeenStatusIds(statuses.map(({ id }) => id)).catch(
      () => new Set<string>(),
    ),
    avatarsOf([...authors.keys()]),
  ]);
  return liveAuthors(
    [...authors].map(([authorId, theirs]) => ({
      avatarUrl: avatars.get(authorId) ?? null,
      statuses: withSeen(theirs, seen),
    })),
  );
}

/** The newest status of everybody but this user, the newest first. */
export async function getStatusFeed(userId: string): Promise<Status[]> {
  const authors = byAuthor(await readStatuses({ notOf: userId }));
  return withLinks(
    [...authors.values()].flatMap((theirs) => theirs.slice(0, 1)),
  );
}
