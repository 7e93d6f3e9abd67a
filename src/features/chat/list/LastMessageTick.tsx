import { Icon } from '../../../components/Icon';
import type { SyncStatus } from '../../../database/records';
import { readTickOnGround } from '../../../theme/themes';
import { useTheme } from '../../../theme/ThemeProvider';
import { MessageTicks } from '../bubbles/MessageTicks';

/** How far the own message that a chat shows has come. */
export function LastMessageTick({ status }: { status: SyncStatus }) {
  const theme = useTheme();
  switch (status) {
    case 'sending':
      return <Icon name="time-outline" size={13} color={theme.textSecondary} />;
    case 'failed':
      return <Icon name="alert-circle" size={15} color={theme.danger} />;
    case 'sent':
      return (
        <MessageTicks double={false} size={14} color={theme.textSecondary} />
      );
    case 'delivered':
      return <MessageTicks double size={14} color={theme.textSecondary} />;
    case 'read':
      return <MessageTicks double size={14} color={readTickOnGround(theme)} />;
  }
}
