import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { useTranslation } from '../../../i18n';
import { onCall } from '../kit/callColors';
import type { RoomPerson } from './useRoomPerson';

/** Who it is, whether they can be heard, and whether they would like to speak. */
export function NameTag({ person }: { person: RoomPerson }) {
  const { t } = useTranslation();
  const tag = (
    <View style={styles.tag}>
      {person.isMuted && (
        <View role="img" aria-label={t('room', 'muted')}>
          <Icon name="mic-off" size={14} color={onCall.text} />
        </View>
      )}
      <Text numberOfLines={1} maxFontSizeMultiplier={1.3} style={styles.name}>
        {person.isHandRaised && '✋ '}
        {person.title}
      </Text>
    </View>
  );
  if (!person.isLost) return tag;
  return (
    <View style={styles.tags}>
      <View style={styles.tag}>
        <Text numberOfLines={1} maxFontSizeMultiplier={1.3} style={styles.name}>
          {t('call', 'reconnecting')}
        </Text>
      </View>
      {tag}
    </View>
  );
}

const styles = StyleSheet.create({
  tags: { alignItems: 'flex-start', gap: 4 },
  tag: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    minHeight: 26,
    maxWidth: '100%',
    paddingHorizontal: 10,
    paddingVertical: 3,
    borderRadius: 13,
    // Any picture may be behind it.
    backgroundColor: 'rgba(5,7,28,0.6)',
  },
  name: {
    flexShrink: 1,
    color: onCall.text,
    fontSize: 13,
    fontWeight: '700',
  },
});
