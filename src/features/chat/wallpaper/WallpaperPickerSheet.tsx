import { LinearGradient } from 'expo-linear-gradient';
import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { AnimatedPressable } from '../../../components/AnimatedPressable';
import { Icon } from '../../../components/Icon';
import { Sheet } from '../../../components/Sheet';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius, spacing, typeStyles, typography } from '../../../theme/tokens';
import { WALLPAPER_PRESETS } from './presets';
import { DEFAULT_WALLPAPER, useChatWallpaperStore } from './wallpaperStore';

type Props = {
  /** Null while the sheet is closed. */
  conversationId: string | null;
  onClose: () => void;
};

/** Chooses what the messages of a chat stand on. */
export function WallpaperPickerSheet({ conversationId, onClose }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const chosen = useChatWallpaperStore(
    ({ byChat }) => byChat[conversationId ?? ''] ?? DEFAULT_WALLPAPER,
  );
  useEffect(() => {
    if (conversationId) void useChatWallpaperStore.getState().load();
  }, [conversationId]);
  const choose = (key: string) => {
    if (conversationId)
      void useChatWallpaperStore.getState().set(conversationId, key);
    onClose();
  };
  return (
    <Sheet
      visible={conversationId !== null}
      label={t('chatMenu', 'wallpaper')}
      onClose={onClose}
      header={
        <Text
          role="heading"
          style={[
            typeStyles.contentHeading,
            styles.title,
            { color: theme.textPrimary },
          ]}
        >
          {t('chatMenu', 'wallpaper')}
        </Text>
      }
    >
      <View style={styles.swatches}>
        <Swatch
          name={t('sheets', 'default')}
          label={t('sheets', 'defaultWallpaper')}
          colors={[theme.chatBackground, theme.chatBackground]}
          isChosen={chosen === DEFAULT_WALLPAPER}
          onPress={() => choose(DEFAULT_WALLPAPER)}
        />
        {WALLPAPER_PRESETS.map(({ key, name, colors, isDark }) => (
          <Swatch
            key={key}
            name={t('sheets', name)}
            label={t('sheets', 'namedWallpaper', { name: t('sheets', name) })}
            colors={colors}
            check={isDark ? '#FFFFFF' : undefined}
            isChosen={chosen === key}
            onPress={() => choose(key)}
          />
        ))}
      </View>
    </Sheet>
  );
}

type SwatchProps = {
  name: string;
  label: string;
  colors: readonly [string, string];
  /** Of the mark on the chosen one; the brand's unless given. */
  check?: string;
  isChosen: boolean;
  onPress: () => void;
};

function Swatch(props: SwatchProps) {
  const theme = useTheme();
  const { name, label, colors, check = theme.brand, isChosen, onPress } = props;
  return (
    <AnimatedPressable
      aria-label={label}
      aria-selected={isChosen}
      onPress={onPress}
      containerStyle={styles.cell}
      style={styles.choice}
    >
      <LinearGradient
        colors={colors}
        style={[
          styles.swatch,
          isChosen
            ? { borderColor: theme.brand, borderWidth: 2.5 }
            : { borderColor: theme.border, borderWidth: 1 },
        ]}
      >
        {isChosen && <Icon name="checkmark-circle" size={26} color={check} />}
      </LinearGradient>
      <Text
        numberOfLines={1}
        style={[
          styles.name,
          { color: isChosen ? theme.textPrimary : theme.textSecondary },
        ]}
      >
        {name}
      </Text>
    </AnimatedPressable>
  );
}

const styles = StyleSheet.create({
  title: { textAlign: 'center' },
  swatches: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    paddingHorizontal: spacing.md,
    rowGap: spacing.md,
  },
  cell: { width: '25%' },
  choice: { alignItems: 'center', gap: 6 },
  swatch: {
    width: 64,
    height: 88,
    borderRadius: radius.md,
    alignItems: 'center',
    justifyContent: 'center',
  },
  name: {
    fontSize: typography.sizeXs,
    fontWeight: typography.weightSemibold,
  },
});
