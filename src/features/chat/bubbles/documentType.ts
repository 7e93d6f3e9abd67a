import { isHistoryFile } from '../../../media/historyBundle';
import type { IconName } from '../../../theme/iconName';
import { palette } from '../../../theme/tokens';

type DocumentType = { badge: string | null; color: string; icon: IconName };

const TYPES: [extensions: string, type: DocumentType][] = [
  ['pdf', { badge: 'PDF', color: palette.danger, icon: 'document-text' }],
  [
    'doc docx odt rtf',
    { badge: 'DOC', color: palette.brand600, icon: 'document' },
  ],
  ['xls xlsx ods csv', { badge: 'XLS', color: palette.success, icon: 'grid' }],
  ['ppt pptx odp', { badge: 'PPT', color: palette.warning, icon: 'easel' }],
  [
    'zip rar 7z tar gz',
    { badge: 'ZIP', color: palette.purple, icon: 'file-tray-full' },
  ],
  ['apk', { badge: 'APK', color: '#2E7D32', icon: 'logo-android' }],
  ['txt md', { badge: null, color: palette.brand600, icon: 'document' }],
  [
    'mp3 wav flac ogg aac',
    { badge: null, color: palette.brand600, icon: 'musical-notes' },
  ],
];
const MOVED_CHAT: DocumentType = {
  badge: null,
  color: '#25D366',
  icon: 'logo-whatsapp',
};
const OTHER: DocumentType = {
  badge: null,
  color: palette.brand600,
  icon: 'attach',
};

const BY_EXTENSION = new Map(
  TYPES.flatMap(([extensions, type]) =>
    extensions.split(' ').map((extension) => [extension, type] as const),
  ),
);

/** What a file is, by its name. */
export function documentType(fileName: string | null): DocumentType {
  if (isHistoryFile(fileName)) return MOVED_CHAT;
  const extension = fileName?.split('.').at(-1)?.toLowerCase() ?? '';
  return BY_EXTENSION.get(extension) ?? OTHER;
}
