import { use } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Avatar } from '../../../components/Avatar';
import { Button } from '../../../components/Button';
import { LiveRegion } from '../../../components/LiveRegion';
import { AboveLockContext } from '../../../components/useOpensUnlocked';
import { useTranslation } from '../../../i18n';
import { typography } from '../../../theme/tokens';
import { onCall } from '../kit/callColors';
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
    <View style={[styles.room, self.streamUrl !== null && styles.belowFace]}>
      <View style={[styles.block, isLow && styles.beside]}>
        <Avatar name={self.name} url={self.avatarUrl} size={isLow ? 48 : 96} />
        <LiveRegion style={styles.words}>
          <Text style={styles.text}>
            {t('room', room.isJoined ? 'waitingOthers' : 'joining')}
          </Text>
        </LiveRegion>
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
  room: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 24,
  },
  // Nobody wants their face hidden in a mirror.
  belowFace: { justifyContent: 'flex-end', paddingBottom: 12 },
  block: { maxWidth: '100%', alignItems: 'center', gap: 16 },
  beside: { flexDirection: 'row' },
  words: { flexShrink: 1 },
  text: {
    color: onCall.text,
    fontSize: typography.sizeMd,
    fontWeight: '600',
    textAlign: 'center',
  },
});
