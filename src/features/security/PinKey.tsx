import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../components/Icon';
import { keepsFocus } from '../../components/keepsFocus';
import { pressAtOnce } from '../../components/pressAtOnce';
import { useTranslation } from '../../i18n';
import { useTheme } from '../../theme/ThemeProvider';

type Props = {
  /** None on the key that erases. */
  digit?: string;
  size: number;
  /** It still tells when it is pressed. */
  disabled: boolean;
  onPress: (digit: string) => void;
};

export function PinKey({ digit = '', size, disabled, onPress }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const [isPressed, setPressed] = useState(false);
  const isErasing = digit === '';
  const isDown = isPressed && !disabled;
  return (
    <View
      accessible
      role="button"
      tabIndex={0}
      testID={`pin-key-${digit || 'delete'}`}
      aria-label={isErasing ? t('chatList', 'delete') : digit}
      aria-disabled={disabled}
      {...keepsFocus}
      {...pressAtOnce(() => onPress(digit), setPressed)}
      style={[
        styles.key,
        { width: size, height: size, borderRadius: size / 2 },
        isErasing
          ? isDown && styles.erasing
          : {
              borderWidth: StyleSheet.hairlineWidth,
              borderColor: theme.border,
              backgroundColor: isDown ? theme.surfaceRaised : theme.surface,
            },
        disabled && !isErasing && styles.disabled,
      ]}
    >
      {isErasing ? (
        <Icon name="backspace-outline" size={26} color={theme.textPrimary} />
      ) : (
        <Text
          maxFontSizeMultiplier={1.3}
          style={[
            styles.digit,
            { color: theme.textPrimary, fontSize: size * 0.38 },
          ]}
        >
          {digit}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  key: { alignItems: 'center', justifyContent: 'center', userSelect: 'none' },
  digit: { fontWeight: '500', fontVariant: ['tabular-nums'] },
  erasing: { opacity: 0.6 },
  disabled: { opacity: 0.45 },
});
