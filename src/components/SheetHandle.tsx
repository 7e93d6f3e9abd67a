import { View } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';

/** The grip at the top of a sheet. */
export function SheetHandle() {
  const theme = useTheme();
  return (
    <View
      aria-hidden
      style={{
        width: 40,
        height: 4,
        borderRadius: 2,
        alignSelf: 'center',
        backgroundColor: theme.border,
      }}
    />
  );
}
