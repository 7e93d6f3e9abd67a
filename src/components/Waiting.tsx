import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { useLater } from './useLater';

/** What is there sooner needs no spinner. */
const WORTH_A_SPINNER_MS = 300;

/** In the middle of what is being loaded, or above what has to wait. */
export function Waiting({ isAbove = false }: { isAbove?: boolean }) {
  const theme = useTheme();
  const isWorthASpinner = useLater(WORTH_A_SPINNER_MS);
  return (
    <View
      style={[
        styles.middle,
        isAbove && [
          StyleSheet.absoluteFill,
          { backgroundColor: theme.overlay },
        ],
      ]}
    >
      {isWorthASpinner && (
        <ActivityIndicator color={isAbove ? '#FFFFFF' : theme.brand} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  middle: { flexGrow: 1, alignItems: 'center', justifyContent: 'center' },
});
