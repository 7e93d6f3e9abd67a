import type { PickedMedia } from '../../../platform/imagePicker.types';
import type { StatusKind, StatusOverlay } from '../status';
import type { StatusDraft } from './statusDraft';

/** Nobody can tell who is to see it: the person has to choose first. */
export class AudienceUnknownError extends Error {}

/** The draft says which status it becomes. It fails with what people can read. */
export const postStatus: (
  words: { kind: Extract<StatusKind, 'text' | 'emoji'>; content: string },
  draft: StatusDraft,
) => Promise<void> = async () => undefined;

export const postMediaStatus: (
  media: PickedMedia,
  caption: string,
  draft: StatusDraft,
  options?: { overlays?: StatusOverlay[] },
) => Promise<void> = async () => undefined;
