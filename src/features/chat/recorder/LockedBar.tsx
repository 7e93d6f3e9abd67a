import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { IconButton } from '../../../components/IconButton';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { useViewOnceSupported } from '../../../sync/viewOnce';
import { useTheme } from '../../../theme/ThemeProvider';
import { layout, shadows, spacing } from '../../../theme/tokens';
import { ViewOnceIcon } from '../bubbles/ViewOnceIcon';
import { BUTTON_WIDTH } from './drag';

type Props = {
  isViewOnce: boolean;
  onViewOnce: (isViewOnce: boolean) => void;
  onDelete: () => void;
  onSend: () => void;
  /** How long it is, and what it does. */
  children: ReactNode;
};

/** What was or is being said, for hands that are free. */
export function LockedBar({
  isViewOnce,
  onViewOnce,
  onDelete,
  onSend,
  children,
}: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const isOnceKnown = useViewOnceSupported();
  return (
    <>
      <View style={[styles.pill, { backgroundColor: theme.surfaceRaised }]}>
        <IconButton
          icon="trash-outline"
          label={t('sheets', 'deleteRecording')}
          destructive
          onPress={onDelete}
        />
        <View style={styles.what}>{children}</View>
        {isOnceKnown && (
          <Pressable
            role="switch"
            aria-label={t('bubble', 'viewOnce')}
            aria-checked={isViewOnce}
            reach={6}
            onPress={() => onViewOnce(!isViewOnce)}
            style={[
              styles.once,
              isViewOnce && { backgroundColor: theme.brand },
            ]}
          >
            <ViewOnceIcon
              size={26}
              color={isViewOnce ? '#FFFFFF' : theme.textSecondary}
            />
          </Pressable>
        )}
      </View>
      <Pressable
        aria-label={t('sheets', 'sendVoice')}
        onPress={onSend}
        style={({ pressed }) => [
          styles.send,
          { backgroundColor: pressed ? theme.brandPressed : theme.brand },
        ]}
      >
        <Icon name="arrow-up" size={26} color={theme.textInverse} />
      </Pressable>
    </>
  );
}

const styles = StyleSheet.create({
  pill: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    height: layout.touchTarget,
    borderRadius: layout.touchTarget / 2,
  },
  what: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
  },
  once: {
    width: 36,
    height: 36,
    marginEnd: spacing.xs,
    borderRadius: 18,
    alignItems: 'center',
    justifyContent: 'center',
  },
  send: {
    width: BUTTON_WIDTH,
    height: BUTTON_WIDTH,
    // As high as the row, so that nothing moves for it.
    marginVertical: (layout.touchTarget - BUTTON_WIDTH) / 2,
    borderRadius: BUTTON_WIDTH / 2,
    alignItems: 'center',
    justifyContent: 'center',
    ...shadows.small,
  },
});
