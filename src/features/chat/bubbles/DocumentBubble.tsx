import { router } from 'expo-router';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import type { Attachment } from '../../../database/records';
import { t } from '../../../i18n';
import { radius, spacing } from '../../../theme/tokens';
import type { BubbleColors } from './useBubbleColors';

type Props = {
  attachment: Attachment | undefined;
  colors: BubbleColors;
  onLongPress: () => void;
};

/** A file of any kind, by its name. */
export function DocumentBubble({ attachment, colors, onLongPress }: Props) {
  const name = attachment?.fileName || t('preview', 'document');
  return (
    <Pressable
      aria-label={t('bubble', 'openName', { name })}
      disabled={!attachment}
      onPress={() =>
        attachment && router.push(`/(app)/media-viewer/${attachment.id}`)
      }
      onLongPress={onLongPress}
      style={styles.tile}
    >
      <View style={[styles.type, { backgroundColor: colors.inset }]}>
        <Icon name="document-text" size={22} color={colors.accent} />
      </View>
      <Text
        numberOfLines={2}
        ellipsizeMode="middle"
        style={[styles.name, { color: colors.text }]}
      >
        {name}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  tile: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minWidth: 210,
    maxWidth: 280,
  },
  type: {
    width: 50,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.sm,
  },
  name: { flexShrink: 1, fontSize: 15, lineHeight: 20, fontWeight: '600' },
});
