import { t } from '../../../i18n';
import type { PickedMedia } from '../../../platform/imagePicker.types';
import { holdPage, untilPageStays } from '../../../platform/pageHold';
import { throwIfAborted } from '../../../platform/throwIfAborted';
import { answerOf, ServerError } from '../../../services/serverAnswer';
import { requireStill } from '../../../services/signedInUser';
import { uploadObject, UploadError } from '../../../services/storedObjects';
import { supabase } from '../../../services/supabase';
import { parseOverlays } from '../parseOverlays';
import { useStatusPrivacyStore } from '../privacy/statusPrivacyStore';
import type { StatusKind, StatusOverlay } from '../status';
import { forgetStatus, noteStatus } from './notedStatuses';
import { settleStatuses } from './settleStatuses';
import {
  finishSharing,
  type Sharing,
  sharingOf,
  type StatusDraft,
} from './statusDraft';
import {
  discardPrepared,
  prepareStatusFile,
  removeStored,
  STATUS_BUCKET,
  StatusFileError,
} from './statusFile';

/** Nobody can tell who is to see it: the person has to choose first. */
export class AudienceUnknownError extends Error {}

/** The draft was dropped meanwhile, or the account has left: nobody waits for it. */
export class StatusDroppedError extends Error {}

type Shared = {
  kind: StatusKind;
  content: string;
  media_path: string | null;
  overlays: StatusOverlay[] | null;
};

/** The draft says which status it becomes. It fails with what people can read. */
export const postStatus = (
  words: { kind: Extract<StatusKind, 'text' | 'emoji'>; content: string },
  draft: StatusDraft,
): Promise<void> =>
  share(draft, async () => ({ ...words, media_path: null, overlays: null }));

export const postMediaStatus = (
  media: PickedMedia,
  caption: string,
  draft: StatusDraft,
  { overlays = [] }: { overlays?: StatusOverlay[] } = {},
): Promise<void> =>
  share(draft, async (sharing) => ({
    kind: media.kind,
    content: caption.trim(),
    media_path: await storeFile(sharing, media),
    overlays: parseOverlays(overlays),
  }));

async function chosenAudience() {
  await useStatusPrivacyStore.getState().load();
  const { audience, members } = useStatusPrivacyStore.getState();
  if (audience === null) throw new AudienceUnknownError();
  return { audience, members };
}

async function share(
  draft: StatusDraft,
  prepare: (sharing: Sharing) => Promise<Shared>,
): Promise<void> {
  const sharing = sharingOf(draft);
  const { userId, id, end } = sharing;
  const letPageClose = holdPage();
  try {
    await chosenAudience();
    throwIfAborted(end.signal);
    noteStatus(userId, id, sharing.mayBeThere ? 'changed' : 'awaited');
    const shared = await prepare(sharing);
    // What was dropped may be the same, and would stand there beside it.
    await settleStatuses();
    // It may have been changed during an upload.
    const audience = await chosenAudience();
    throwIfAborted(end.signal);
    requireStill(userId);
    await store(sharing, { ...shared, ...audience });
    throwIfAborted(end.signal);
    finishSharing(sharing);
  } catch (error) {
    // Only who goes on reading learns here that it failed.
    await untilPageStays();
    if (end.signal.aborted) throw new StatusDroppedError();
    if (sharing.mayBeThere) noteStatus(userId, id, 'unwanted');
    else forgetStatus(userId, id);
    throw toldAs(error);
  } finally {
    letPageClose();
  }
}

/** What stands there already under the same name is the same picture. */
async function storeFile(
  sharing: Sharing,
  media: PickedMedia,
): Promise<string> {
  const { signal } = sharing.end;
  if (sharing.file?.picked !== media.uri) {
    const file = await prepareStatusFile(media, sharing.userId);
    if (signal.aborted) await discardPrepared(file);
    throwIfAborted(signal);
    void discardPrepared(sharing.file);
    sharing.file = file;
  }
  const { file } = sharing;
  const place = { bucket: STATUS_BUCKET, path: file.path };
  if (!file.isStored)
    await uploadObject(place, file.uri, file.contentType, { signal });
  file.isStored = true;
  return file.path;
}

async function store(
  sharing: Sharing,
  status: Shared & Awaited<ReturnType<typeof chosenAudience>>,
): Promise<void> {
  const { mayBeThere } = sharing;
  sharing.mayBeThere = true;
  sharing.attempts += 1;
  try {
    const request = supabase.rpc('post_status', {
      status: sharing.id,
      attempt: sharing.attempts,
      ...status,
      poll_question: null,
      poll_options: null,
    });
    answerOf(await request.abortSignal(sharing.end.signal));
  } catch (error) {
    if (error instanceof ServerError && error.refused) {
      sharing.mayBeThere = mayBeThere;
      forgetFile(sharing);
    }
    throw error;
  }
}

/** What was picked may be the reason. The next try stores it under another name. */
function forgetFile(sharing: Sharing): void {
  // An earlier try may have made a status of it.
  if (!sharing.mayBeThere) void removeStored(sharing.file);
  void discardPrepared(sharing.file);
  sharing.file = null;
}

/** The server's code for it. */
const NOBODY_CHOSEN = 'STAT1';

function toldAs(error: unknown): Error {
  const { code } = ((error as Error).cause ?? {}) as { code?: string };
  if (code === NOBODY_CHOSEN) return new AudienceUnknownError();
  if (
    error instanceof AudienceUnknownError ||
    error instanceof StatusFileError ||
    error instanceof ServerError
  )
    return error;
  console.warn('[Status] Could not post:', error);
  const isRefused = error instanceof UploadError && error.permanent;
  const text = isRefused
    ? t('updates', 'postFailed')
    : t('people', 'serverUnreachable');
  return new Error(text, { cause: error });
}
