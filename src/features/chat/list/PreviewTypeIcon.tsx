import { Icon } from '../../../components/Icon';
import type {
  ConversationPreview,
  MessageType,
} from '../../../database/records';
import { isMissedCall, parseCallEntry } from '../../../services/callEntry';
import type { IconName } from '../../../theme/iconName';
import { isViewOnce } from '../../../sync/viewOnce';
import { useTheme } from '../../../theme/ThemeProvider';
import { ViewOnceIcon } from '../bubbles/ViewOnceIcon';

const GLYPHS: Partial<Record<MessageType, IconName>> = {
  image: 'image-outline',
  video: 'videocam-outline',
  voice: 'mic-outline',
  document: 'document-text-outline',
  location: 'location-outline',
  gif: 'film-outline',
  sticker: 'happy-outline',
};

/** What kind of message a chat shows, where its words don't say so. */
export function PreviewTypeIcon({ preview }: { preview: ConversationPreview }) {
  const theme = useTheme();
  const { lastMessageType: type, lastContent, isLastOwn } = preview;
  const call = type === 'system' ? parseCallEntry(lastContent) : null;
  if (call)
    return (
      <Icon
        name={call.callType === 'video' ? 'videocam' : 'call'}
        size={14}
        color={
          isMissedCall(call, isLastOwn) ? theme.danger : theme.textSecondary
        }
      />
    );
  if (type && isViewOnce(type))
    return <ViewOnceIcon size={15} color={theme.textSecondary} />;
  const glyph = type && GLYPHS[type];
  return glyph ? (
    <Icon name={glyph} size={14} color={theme.textSecondary} />
  ) : null;
}
