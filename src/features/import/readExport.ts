import type { SharedFile } from '../../platform/sharedContent.types';
import type { ParsedChat } from './whatsAppExport';

export type ExportedChat = {
  title: string;
  chat: ParsedChat;
};

/** Null for a file that holds no chat, or can't be read. Never fails. */
export async function readWhatsAppExport(
  _file: SharedFile,
): Promise<ExportedChat | null> {
  return null;
}
