import type { SharedFile } from '../../platform/sharedContent.types';
import type { ExportedChat } from './readExport';

type Props = {
  /** The sheet shows while there is one. */
  file: SharedFile | null;
  chatName: string;
  /** What the person calls themselves here; null when that isn't known. */
  selfName: string | null;
  onClose: () => void;
  /** `me`: the author who is the person. Settles when the chat is moved or isn't. */
  onMove: (exported: ExportedChat, me: number) => Promise<void>;
};

/** Says what an exported chat holds, and asks who in it is the person. */
export function ImportWhatsAppSheet(_props: Props) {
  return null;
}
