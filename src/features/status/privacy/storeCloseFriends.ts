import { requireConnection } from '../../../store/networkStore';
import { severalAtOnce } from '../../../utils/severalAtOnce';
import { listCloseFriends, setCloseFriend } from '../statusAnswers';

const REQUESTS_AT_ONCE = 4;

/**
 * Makes these the close friends. Compares with what the server holds now: an earlier
 * try may have failed halfway. Whoever is no longer one goes first, so that a failure
 * shows fewer people more.
 */
export async function storeCloseFriends(chosen: string[]): Promise<void> {
  requireConnection();
  const before = await listCloseFriends();
  const gone = before.filter((id) => !chosen.includes(id));
  const added = chosen.filter((id) => !before.includes(id));
  for (const ids of [gone, added])
    await severalAtOnce(REQUESTS_AT_ONCE, ids, (id) =>
      setCloseFriend(id, ids === added),
    );
}
