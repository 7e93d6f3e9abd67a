import {
  ActivityIndicator,
  ScrollView,
  StyleSheet,
  Text,
  View,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius, spacing } from '../../../theme/tokens';
import { LibraryPicture } from './gallery/LibraryPicture';
import type { Selection } from './useSelection';
import { VideoMark } from './VideoMark';

const SIDE = 52;

/** What is chosen in the gallery, and the way on. */
export function SelectionBar({ selection, busy, toggle, send }: Selection) {
  const theme = useTheme();
  const { t } = useTranslation();
  const { bottom } = useSafeAreaInsets();
  return (
    <View
      style={[
        styles.bar,
        {
          paddingBottom: bottom + spacing.md,
          backgroundColor: theme.surface,
          borderTopColor: theme.border,
        },
      ]}
    >
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        contentContainerStyle={styles.strip}
        style={styles.fill}
      >
        {selection.map((item) => (
          <Pressable
            key={item.id}
            aria-label={t('gallery', 'removeFromSelection')}
            onPress={() => toggle(item)}
            style={[styles.picture, { backgroundColor: theme.surfaceRaised }]}
          >
            <LibraryPicture item={item} />
            {item.mediaType === 'video' && <VideoMark />}
          </Pressable>
        ))}
      </ScrollView>
      <Pressable
        aria-label={t('gallery', 'nextChosen', { count: selection.length })}
        aria-busy={busy}
        disabled={busy}
        onPress={send}
        style={({ pressed }) => [
          styles.send,
          { backgroundColor: pressed ? theme.brandPressed : theme.brand },
        ]}
      >
        {busy ? (
          <ActivityIndicator color={theme.textInverse} />
        ) : (
          <Icon name="arrow-forward" size={24} color={theme.textInverse} />
        )}
        <View
          style={[
            styles.count,
            { backgroundColor: theme.surface, borderColor: theme.brand },
          ]}
        >
          <Text style={[styles.number, { color: theme.brand }]}>
            {selection.length}
          </Text>
        </View>
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingTop: spacing.md,
    paddingEnd: spacing.lg,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  fill: { flex: 1 },
  strip: { gap: 6, paddingStart: spacing.lg },
  picture: {
    width: SIDE,
    height: SIDE,
    overflow: 'hidden',
    borderRadius: radius.sm,
  },
  send: {
    width: SIDE,
    height: SIDE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: SIDE / 2,
  },
  count: {
    position: 'absolute',
    top: -5,
    end: -5,
    minWidth: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 4,
    borderWidth: 2,
    borderRadius: 11,
  },
  number: { fontSize: 11, lineHeight: 15, fontWeight: '800' },
});
