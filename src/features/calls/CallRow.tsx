import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../components/Icon';
import { IconButton } from '../../components/IconButton';
import type { ListedCall } from '../../database/dao/callHistoryDao';
import { useTranslation } from '../../i18n';
import type { Translate } from '../../i18n/types';
import { useMayNameChat } from '../../services/chatLock';
import { useTheme } from '../../theme/ThemeProvider';
import { typeStyles, typography } from '../../theme/tokens';
import { formatListTime } from '../../utils/date';
import { PersonRow } from '../people/PersonRow';

type Props = {
  call: ListedCall;
  /** Times are written from here, so rows are drawn anew when it changes. */
  today: string;
  /** Calling back takes a moment, and one call is enough. */
  disabled: boolean;
  onOpen: (call: ListedCall) => void;
  onCall: (call: ListedCall) => void;
};

const isMissed = ({ direction, status }: ListedCall) =>
  direction === 'incoming' && (status === 'missed' || status === 'declined');

/** None for a call in which nobody spoke. */
function lengthOf(call: ListedCall, t: Translate): string {
  const seconds = call.status === 'completed' ? call.durationSeconds : 0;
  if (seconds <= 0) return '';
  const length =
    seconds < 60
      ? t('callsTab', 'seconds', { count: seconds })
      : t('callsTab', 'minutes', { count: Math.round(seconds / 60) });
  return ` • ${length}`;
}

function lineOf(call: ListedCall, t: Translate): string {
  const isVideo = call.callType === 'video';
  if (isMissed(call))
    return t('calls', isVideo ? 'missedVideoCall' : 'missedCall');
  return t('calls', isVideo ? 'videoCall' : call.direction) + lengthOf(call, t);
}

/**
 * One call of the list: opens its chat, and calls back. Whoever may not open the
 * chat learns only that there was a call.
 */
export const CallRow = memo(function CallRow(props: Props) {
  const { call, disabled, onOpen, onCall } = props;
  const theme = useTheme();
  const { t } = useTranslation();
  const isNamed = useMayNameChat()(call.conversationId);
  const name = isNamed ? call.peerName : t('chats', 'lockedChats');
  const isVideo = call.callType === 'video';
  const time = formatListTime(call.startedAt);
  const label = [
    name,
    t('calls', call.direction),
    t('call', isVideo ? 'videoCall' : 'voiceCall'),
    time,
  ].join(', ');
  return (
    <PersonRow
      testID="call-row"
      name={name}
      avatarName={isNamed ? name : '🔒'}
      detail={<Kind call={call} />}
      label={label}
      onPress={() => onOpen(call)}
      right={
        <Text style={[styles.time, { color: theme.textSecondary }]}>
          {time}
        </Text>
      }
      actions={
        isNamed && (
          <IconButton
            testID="call-back"
            icon={isVideo ? 'videocam' : 'call'}
            label={t('people', 'callName', { name })}
            variant="raised"
            tint={theme.brand}
            disabled={disabled}
            onPress={() => onCall(call)}
          />
        )
      }
    />
  );
});

function Kind({ call }: { call: ListedCall }) {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <View style={styles.kind}>
      <CallIcon call={call} />
      <Text
        numberOfLines={1}
        style={[
          typeStyles.rowSubtitle,
          styles.words,
          { color: isMissed(call) ? theme.danger : theme.textSecondary },
        ]}
      >
        {lineOf(call, t)}
      </Text>
    </View>
  );
}

function CallIcon({ call }: { call: ListedCall }) {
  const theme = useTheme();
  if (call.callType === 'video')
    return (
      <Icon
        name="videocam"
        size={15}
        color={isMissed(call) ? theme.danger : theme.textSecondary}
      />
    );
  return (
    <Icon
      name={call.direction === 'incoming' ? 'arrow-down' : 'arrow-up'}
      size={15}
      color={isMissed(call) ? theme.danger : theme.success}
      style={styles.arrow}
    />
  );
}

const styles = StyleSheet.create({
  kind: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  words: { flexShrink: 1 },
  arrow: { transform: [{ rotate: '45deg' }] },
  time: { fontSize: typography.sizeXs },
});
