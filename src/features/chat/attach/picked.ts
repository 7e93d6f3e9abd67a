import type { PickedMedia } from '../../../platform/imagePicker.types';

export type Picked = {
  items: PickedMedia[];
  hd: boolean;
  /** What is written in the chat. */
  draft: string;
};

/** What the person makes of what they picked. */
export type ReadyToSend = {
  items: PickedMedia[];
  /** As it is typed. */
  caption: string;
  hd?: boolean;
  viewOnce?: boolean;
  isFinal?: boolean;
};
