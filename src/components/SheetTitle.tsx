import { Text } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { spacing, typeStyles } from '../theme/tokens';

/** Heads a sheet in which something is read or looked for. */
export function SheetTitle({ children }: { children: string }) {
  const theme = useTheme();
  return (
    <Text
      role="heading"
      style={[
        typeStyles.contentHeading,
        { color: theme.textPrimary, paddingHorizontal: spacing.xl },
      ]}
    >
      {children}
    </Text>
  );
}
