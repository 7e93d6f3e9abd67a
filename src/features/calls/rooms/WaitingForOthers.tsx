import { use } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Button } from '../../../components/Button';
import { AboveLockContext } from '../../../components/useOpensUnlocked';
import { useTranslation } from '../../../i18n';
import { typography } from '../../../theme/tokens';
import { onCall } from '../kit/callColors';
import { CallHeroAvatar } from '../kit/CallHeroAvatar';
import { useIsLowWindow } from '../kit/CallStage';
import { shareRoomLink } from './shareRoomLink';
import { SELF, useRoomPerson } from './useRoomPerson';
import { useShownRoom } from './useShownRoom';

/** Over the own picture, until somebody else is there. */
export function WaitingForOthers() {
  const { t } = useTranslation();
  const isLow = useIsLowWindow();
  const isAboveLock = use(AboveLockContext);
  const self = useRoomPerson(SELF);
  const room = useShownRoom((all) => ({
    id: all.roomId,
    isJoined: all.status === 'active',
    hasChat: all.conversationId !== null,
  }));
  const { id } = room;
  return (
    <View style={[styles.middle, isLow && styles.beside]}>
      <CallHeroAvatar
        onDark
        pulsing
        name={self.name}
        url={self.avatarUrl}
        size={isLow ? 64 : 96}
      />
      <View style={styles.words}>
        <Text aria-live="polite" style={styles.text}>
          {t('room', room.isJoined ? 'waitingOthers' : 'joining')}
        </Text>
        {id !== null && !room.hasChat && !isAboveLock && (
          <Button
            icon="link"
            label={t('room', 'shareLink')}
            aria-label={t('room', 'shareCallLink')}
            onPress={() => void shareRoomLink(id)}
          />
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  middle: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    paddingHorizontal: 24,
  },
  beside: { flexDirection: 'row' },
  words: { alignItems: 'center', gap: 18 },
  text: {
    color: onCall.text,
    fontSize: typography.sizeMd,
    fontWeight: '600',
    textAlign: 'center',
  },
});
