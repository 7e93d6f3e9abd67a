import { useSyncExternalStore } from 'react';
import { createPortal } from 'react-dom';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../components/Icon';
import { useTranslation } from '../../i18n';
import { heldOver } from '../../platform/sharedContent.web';
import { useAppLockState } from '../../store/appLockState';
import { useTheme } from '../../theme/ThemeProvider';
import { radius, shadows, spacing, typography } from '../../theme/tokens';

/** While something is held over the page: that it can be let go here. */
export function DropHint() {
  const theme = useTheme();
  const { t } = useTranslation();
  const isHeld = useSyncExternalStore(heldOver.onChange, heldOver.state);
  const isLocked = useAppLockState(({ locked }) => locked);
  if (!isHeld || isLocked) return null;
  // Over open windows, too: it can be dropped on them as well.
  return createPortal(
    <View aria-hidden style={[styles.page, { backgroundColor: theme.overlay }]}>
      <View
        style={[
          styles.place,
          { backgroundColor: theme.surface, borderColor: theme.brand },
        ]}
      >
        <Icon name="arrow-down-circle" size={48} color={theme.brand} />
        <Text style={[styles.text, { color: theme.textPrimary }]}>
          {t('sheets', 'dropHere')}
        </Text>
      </View>
    </View>,
    document.body,
  );
}

const styles = StyleSheet.create({
  page: {
    // The page itself scrolls nowhere, and windows lie at 9999.
    ...StyleSheet.absoluteFill,
    zIndex: 10_001,
    pointerEvents: 'none',
    alignItems: 'center',
    justifyContent: 'center',
    padding: spacing.xl,
  },
  place: {
    alignItems: 'center',
    gap: spacing.md,
    paddingVertical: spacing.xl,
    paddingHorizontal: 2 * spacing.xl,
    borderWidth: 2,
    borderStyle: 'dashed',
    borderRadius: radius.sheet,
    ...shadows.large,
  },
  text: { fontSize: typography.sizeLg, fontWeight: '600', textAlign: 'center' },
});
