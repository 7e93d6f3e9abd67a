import type { SharedFile } from '../../../platform/sharedContent.types';
import type { Composing } from '../composer/useComposing';
import type { OpenChat } from '../conversation/openChat';

type Props = {
  /** An exported chat; null while none is to be moved. */
  file: SharedFile | null;
  chat: OpenChat;
  composing: Composing;
  /** Empty while it isn't known. */
  chatName: string;
  onClose: () => void;
};

/** Moves a chat of another application into this one. */
export function MoveChat(_props: Props) {
  return null;
}
