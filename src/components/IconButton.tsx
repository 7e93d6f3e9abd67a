import type { PressableProps } from './Pressable';
import type { IconName } from '../theme/iconName';
import type { Theme } from '../theme/themes';
import { useTheme } from '../theme/ThemeProvider';
import { layout, shadows } from '../theme/tokens';
import { Icon } from './Icon';
import { Pressable } from './Pressable';

type Variant = 'plain' | 'primary' | 'raised';

type Props = Pick<PressableProps, 'testID' | 'ref'> & {
  icon: IconName;
  /** For screen readers: nothing else says what it does. */
  label: string;
  onPress?: () => void;
  disabled?: boolean;
  destructive?: boolean;
  variant?: Variant;
  tint?: string;
};

const looks = {
  plain: { side: layout.touchTarget, icon: 22 },
  primary: { side: 42, icon: 26 },
  raised: { side: 40, icon: 21 },
};

function fillOf(variant: Variant, theme: Theme, pressed: boolean) {
  switch (variant) {
    case 'plain':
      return pressed ? theme.surfaceRaised : undefined;
    case 'primary':
      return pressed ? theme.brandPressed : theme.brand;
    case 'raised':
      return pressed ? theme.selected : theme.surfaceRaised;
  }
}

export function IconButton({
  icon,
  label,
  disabled = false,
  destructive = false,
  variant = 'plain',
  tint,
  ...props
}: Props) {
  const theme = useTheme();
  const { side, icon: iconSize } = looks[variant];
  const color =
    tint ??
    (variant === 'primary'
      ? theme.textInverse
      : destructive
        ? theme.danger
        : theme.textPrimary);
  return (
    <Pressable
      {...props}
      aria-label={label}
      disabled={disabled}
      reach={6}
      style={({ pressed }) => [
        {
          width: side,
          height: side,
          borderRadius: side / 2,
          alignItems: 'center',
          justifyContent: 'center',
          backgroundColor: fillOf(variant, theme, pressed),
        },
        variant === 'primary' && shadows.small,
        disabled && { opacity: 0.4 },
      ]}
    >
      <Icon name={icon} size={iconSize} color={color} />
    </Pressable>
  );
}
