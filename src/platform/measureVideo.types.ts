import type { PickedMedia } from './imagePicker.types';

/** What pickers tell of a video, for one that came another way. May fail. */
export type MeasureVideo = (
  uri: string,
) => Promise<Pick<PickedMedia, 'width' | 'height' | 'durationMs'>>;
