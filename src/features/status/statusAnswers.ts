import { markStatusSeen as noteSeen } from '../../database/dao/seenStatusesDao';
import { t } from '../../i18n';
import { answerOf } from '../../services/serverAnswer';
import { serverNow } from '../../services/serverClock';
import { requireUserId, signedInUserId } from '../../services/signedInUser';
import { statusesChanged } from '../../services/statusChanges';
import { supabase } from '../../services/supabase';
import { idChunksOf } from '../../utils/chunksOf';
import {
  nullable,
  number,
  numberOr,
  rowShape,
  text,
} from '../../utils/rowShape';
import type { Hearts, Status, StatusViewer, StoryPoll } from './status';
import { getAvatars, getNames } from './statusPeople';

const HEART = '\u2764\ufe0f';

/** What this phone has shown. Never fails. */
export const markStatusSeen = (statusId: string): Promise<void> =>
  noteSeen(statusId, serverNow()).catch(() => undefined); // It counts as new once more.

/** Tells the author. Never fails. */
export async function recordStatusView(statusId: string): Promise<void> {
  const viewer_id = signedInUserId();
  if (viewer_id === null) return;
  // The time of the first view stays.
  await supabase
    .from('status_views')
    .upsert(
      { status_id: statusId, viewer_id },
      { onConflict: 'status_id,viewer_id', ignoreDuplicates: true },
    );
}

const heartRow = rowShape('heart', { status_id: text, user_id: text });

async function readHearts(statusIds: string[]) {
  const answers = await Promise.all(
    idChunksOf(statusIds).map((ids) =>
      supabase
        .from('status_reactions')
        .select('status_id, user_id')
        .in('status_id', ids),
    ),
  );
  return answers.flatMap(({ data }) => heartRow.readAll(data));
}

/** By status; those without a heart are left out. Never fails. */
export async function getStatusReactions(
  statusIds: string[],
): Promise<Map<string, Hearts>> {
  const hearts = new Map<string, Hearts>();
  for (const { status_id, user_id } of await readHearts(statusIds)) {
    const { count, mine } = hearts.get(status_id) ?? { count: 0, mine: false };
    hearts.set(status_id, {
      count: count + 1,
      mine: mine || user_id === signedInUserId(),
    });
  }
  return hearts;
}

/** Who gave the status a heart. Never fails. */
export const getStatusLikers = async (statusId: string): Promise<Set<string>> =>
  new Set((await readHearts([statusId])).map(({ user_id }) => user_id));

/** Whether the heart is there now. */
export async function toggleStatusReaction(
  statusId: string,
  isLiked: boolean,
): Promise<boolean> {
  const row = { status_id: statusId, user_id: requireUserId() };
  const hearts = supabase.from('status_reactions');
  answerOf(
    isLiked
      ? await hearts.delete().match(row)
      : // An answer may have got lost: the heart is there already then.
        await hearts.upsert(
          { ...row, emoji: HEART },
          { onConflict: 'status_id,user_id', ignoreDuplicates: true },
        ),
  );
  return !isLiked;
}

const viewRow = rowShape('view', { viewer_id: text, viewed_at: text });

/** The latest first. */
export async function getStatusViewers(
  statusId: string,
): Promise<StatusViewer[]> {
  const { data, error } = await supabase
    .from('status_views')
    .select('viewer_id, viewed_at')
    .eq('status_id', statusId)
    .order('viewed_at', { ascending: false });
  if (error)
    throw new Error('Could not load who viewed this status.', { cause: error });
  const rows = viewRow.readAll(data);
  const userIds = rows.map((row) => row.viewer_id);
  const names = await getNames(userIds);
  const avatars = await getAvatars(userIds);
  return rows.map(({ viewer_id: userId, viewed_at: viewedAt }) => ({
    userId,
    name: names.get(userId) ?? t('bubble', 'someone'),
    avatarUrl: avatars.get(userId) ?? null,
    viewedAt,
  }));
}

export async function deleteStatus({ id }: Pick<Status, 'id'>): Promise<void> {
  answerOf(await supabase.from('statuses').delete().eq('id', id));
  statusesChanged();
}

const closeFriend = rowShape('close friend', { friend_id: text });

export async function listCloseFriends(): Promise<string[]> {
  const answer = await supabase.from('close_friends').select('friend_id');
  return closeFriend.readAll(answerOf(answer)).map((row) => row.friend_id);
}

export async function setCloseFriend(
  friendId: string,
  isClose: boolean,
): Promise<void> {
  const row = { owner_id: requireUserId(), friend_id: friendId };
  const friends = supabase.from('close_friends');
  answerOf(await (isClose ? friends.upsert(row) : friends.delete().match(row)));
}

const pollRow = rowShape('poll option', {
  option_index: nullable(number),
  votes: numberOr(0),
  my_vote: nullable(number),
});

export async function getStoryPoll(statusId: string): Promise<StoryPoll> {
  const answer = await supabase.rpc('get_status_poll', {
    target_status: statusId,
  });
  const rows = pollRow.readAll(answerOf(answer));
  const options = rows.filter((row) => row.option_index !== null);
  return {
    votes: options.map(({ votes }) => votes),
    myVote: rows[0]?.my_vote ?? null,
    visible: options.length > 0,
  };
}

export async function voteStoryPoll(
  statusId: string,
  choice: number,
): Promise<void> {
  answerOf(
    await supabase.rpc('vote_status_poll', { target_status: statusId, choice }),
  );
}
