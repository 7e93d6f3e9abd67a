import { StyleSheet, Text, View } from 'react-native';

import { formatCallDuration } from '../../../calls/callStore';
import { MAX_ROOM_SIZE } from '../../../calls/rooms/roomStore';
import { useTranslation } from '../../../i18n';
import { nameStyle } from '../../../theme/tokens';
import { leaveCallScreen } from '../callScreens';
import { onCall } from '../kit/callColors';
import { RoundControl } from '../kit/RoundControl';
import { useCallElapsed } from '../kit/useCallElapsed';
import { useShownRoom } from './useShownRoom';

type Props = {
  /** Missing where nobody can be added. */
  onAdd?: () => void;
};

export function RoomTopBar({ onAdd }: Props) {
  const { t } = useTranslation();
  const title = useShownRoom((room) => room.title) || t('chat', 'groupCall');
  return (
    <View style={styles.bar}>
      <RoundControl
        onPicture
        icon="chevron-down"
        label={t('call', 'minimize')}
        onPress={leaveCallScreen}
      />
      <View style={styles.middle}>
        <Text
          role="heading"
          numberOfLines={1}
          maxFontSizeMultiplier={1.4}
          style={[styles.title, nameStyle(title, 'bold', 0)]}
        >
          {title}
        </Text>
        <Status />
      </View>
      {onAdd ? (
        <RoundControl
          onPicture
          icon="person-add-outline"
          label={t('room', 'addSomeone')}
          onPress={onAdd}
        />
      ) : (
        <View style={styles.balance} />
      )}
    </View>
  );
}

/** Alone redrawn every second. */
function Status() {
  const { t } = useTranslation();
  const { others, startedAt } = useShownRoom((room) => ({
    others: room.participants.length,
    startedAt: room.status === 'active' ? room.startedAt : null,
  }));
  const elapsed = useCallElapsed(startedAt);
  return (
    <Text numberOfLines={1} maxFontSizeMultiplier={1.4} style={styles.status}>
      {startedAt === null
        ? t('call', 'connecting')
        : t('room', 'countOf', {
            count: others + 1,
            max: MAX_ROOM_SIZE,
            time: formatCallDuration(elapsed),
          })}
    </Text>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 12,
  },
  middle: { flex: 1, minHeight: 44, justifyContent: 'center' },
  balance: { width: 44 },
  title: { color: onCall.text, fontSize: 17, textAlign: 'center' },
  status: {
    color: onCall.textMuted,
    fontSize: 13,
    fontVariant: ['tabular-nums'],
    textAlign: 'center',
  },
});
