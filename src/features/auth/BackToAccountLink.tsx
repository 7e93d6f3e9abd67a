import { useState } from 'react';
import {
  type StyleProp,
  StyleSheet,
  Text,
  View,
  type ViewStyle,
} from 'react-native';

import { Icon } from '../../components/Icon';
import { Pressable } from '../../components/Pressable';
import { useTranslation } from '../../i18n';
import {
  ACTIVE_SLOT,
  addingAccountFrom,
  type SlotId,
  useAccountSlotsStore,
} from '../../services/accountSlots';
import {
  cancelAddingAccount,
  switchToSlot,
} from '../../services/accountSwitch';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing, typography } from '../../theme/tokens';

/** For who signs in to a further account and thinks better of it. */
export function BackToAccountLink(props: { style?: StyleProp<ViewStyle> }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const accounts = useAccountSlotsStore((state) => state.accounts);
  const [isLeaving, setIsLeaving] = useState(false);

  const from = addingAccountFrom();
  const target =
    accounts.find(({ slot }) => slot === from) ??
    accounts.find(({ slot }) => slot !== ACTIVE_SLOT);
  if (!target) return null;

  async function goBackTo(slot: SlotId) {
    setIsLeaving(true);
    try {
      await (from === null ? switchToSlot(slot) : cancelAddingAccount());
    } catch {
      setIsLeaving(false); // A call goes on: later, then.
    }
  }

  return (
    <View style={[styles.box, props.style]}>
      {from !== null && (
        <Text
          style={{ color: theme.textSecondary, fontSize: typography.sizeSm }}
        >
          {t('login', 'addingAccount')}
        </Text>
      )}
      <Pressable
        disabled={isLeaving}
        onPress={() => void goBackTo(target.slot)}
        reach={8}
        style={({ pressed }) => [styles.link, pressed && styles.pressed]}
      >
        <Icon name="arrow-back" size={18} color={theme.brand} />
        <Text
          numberOfLines={1}
          style={[
            styles.name,
            { color: theme.brand, fontSize: typography.sizeMd },
          ]}
        >
          {t('login', 'backTo', { name: target.displayName })}
        </Text>
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  box: { alignItems: 'center', gap: spacing.xs, marginTop: spacing.lg },
  link: {
    minHeight: 36,
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
  },
  pressed: { opacity: 0.6 },
  name: { flexShrink: 1, fontWeight: '700' },
});
