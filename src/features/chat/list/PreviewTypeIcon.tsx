import { Icon } from '../../../components/Icon';
import { kindOf } from '../../../database/messageKinds';
import type { ConversationPreview } from '../../../database/records';
import { isMissedCall, parseCallEntry } from '../../../services/callEntry';
import { isViewOnce } from '../../../sync/viewOnce';
import { isHistoryFile } from '../../../media/historyBundle';
import { useTheme } from '../../../theme/ThemeProvider';
import { ViewOnceIcon } from '../bubbles/ViewOnceIcon';

/** What kind of message a chat shows, where its words don't say so. */
export function PreviewTypeIcon({ preview }: { preview: ConversationPreview }) {
  const theme = useTheme();
  const { lastMessageType: type, lastContent, isLastOwn, fileName } = preview;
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
  const glyph = isHistoryFile(fileName)
    ? 'logo-whatsapp'
    : type && kindOf(type).listIcon;
  return glyph ? (
    <Icon name={glyph} size={14} color={theme.textSecondary} />
  ) : null;
}
