import { useCallback } from 'react';
import {
  FlatList,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { Avatar } from '../../../components/Avatar';
import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { Sheet } from '../../../components/Sheet';
import { SheetTitle } from '../../../components/SheetTitle';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius, roomForLetters, spacing } from '../../../theme/tokens';
import { formatListTime } from '../../../utils/date';
import type { StatusViewer } from '../status';
import { GLASS, HEART } from './ReplyDock';
import { useViewers } from './useViewers';

type Props = {
  /** Null while it still loads: then nothing else does. */
  statusId: string | null;
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
};

/** How many saw an own status and, on a press, who. */
export function StatusViews({ statusId, isOpen, onOpenChange }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const insets = useSafeAreaInsets();
  const { height } = useWindowDimensions();
  const { viewers, likers } = useViewers(statusId);
  const seenBy = t('statusViewer', 'seenBy', { count: viewers?.length ?? 0 });
  const renderItem = useCallback(
    ({ item }: { item: StatusViewer }) => (
      <ViewerRow viewer={item} hasLiked={likers.has(item.userId)} />
    ),
    [likers],
  );

  return (
    <>
      <Pressable
        aria-label={seenBy}
        onPress={() => onOpenChange(true)}
        reach={6}
        style={({ pressed }) => [
          styles.pill,
          { bottom: insets.bottom + 16 },
          pressed && styles.pressed,
        ]}
      >
        <Icon name="eye-outline" size={20} color="#FFFFFF" />
        <Text style={styles.count}>{viewers?.length ?? '…'}</Text>
        {likers.size > 0 && (
          <>
            <Icon name="heart" size={18} color={HEART} />
            <Text style={styles.count}>{likers.size}</Text>
          </>
        )}
      </Pressable>
      <Sheet
        visible={isOpen}
        label={seenBy}
        onClose={() => onOpenChange(false)}
        scrollable={false}
        header={
          <SheetTitle>
            {likers.size > 0 ? `${seenBy}  ·  ❤️ ${likers.size}` : seenBy}
          </SheetTitle>
        }
      >
        <FlatList
          data={viewers}
          keyExtractor={({ userId }) => userId}
          renderItem={renderItem}
          ListEmptyComponent={
            <Text style={[styles.nobody, { color: theme.textSecondary }]}>
              {viewers ? t('statusViewer', 'noViews') : '…'}
            </Text>
          }
          style={{ maxHeight: 0.6 * height - HEADER }}
        />
      </Sheet>
    </>
  );
}

type RowProps = { viewer: StatusViewer; hasLiked: boolean };

function ViewerRow({ viewer, hasLiked }: RowProps) {
  const theme = useTheme();
  const { name, avatarUrl, viewedAt } = viewer;
  return (
    <View style={styles.row}>
      <View>
        <Avatar name={name} url={avatarUrl} size={38} />
        {hasLiked && (
          <View style={[styles.badge, { backgroundColor: theme.surface }]}>
            <Icon name="heart" size={13} color={HEART} />
          </View>
        )}
      </View>
      <Text
        numberOfLines={1}
        style={[styles.name, { color: theme.textPrimary }]}
      >
        {name}
      </Text>
      <Text style={{ color: theme.textSecondary }}>
        {formatListTime(viewedAt)}
      </Text>
    </View>
  );
}

/** Of the sheet, with its handle. */
const HEADER = 64;

const styles = StyleSheet.create({
  pill: {
    position: 'absolute',
    alignSelf: 'center',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 40,
    paddingHorizontal: spacing.lg,
    borderRadius: radius.pill,
    backgroundColor: GLASS,
  },
  pressed: { backgroundColor: 'rgba(0,0,0,0.75)' },
  count: {
    color: '#FFFFFF',
    fontSize: 15,
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
  },
  nobody: { padding: spacing.xl, fontSize: 15, textAlign: 'center' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.xl,
  },
  badge: {
    position: 'absolute',
    end: -3,
    bottom: -3,
    width: 19,
    height: 19,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
  },
  name: {
    flex: 1,
    fontSize: 16,
    fontWeight: '600',
    ...roomForLetters,
  },
});
