import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { useLater } from './useLater';

/** What is there sooner needs no spinner. */
const WORTH_A_SPINNER_MS = 300;

/** In the middle of what is being loaded. */
export function Waiting({ color }: { color?: string }) {
  const theme = useTheme();
  const isWorthASpinner = useLater(WORTH_A_SPINNER_MS);
  return (
    <View style={styles.middle}>
      {isWorthASpinner && <ActivityIndicator color={color ?? theme.brand} />}
    </View>
  );
}

const styles = StyleSheet.create({
  middle: { flexGrow: 1, alignItems: 'center', justifyContent: 'center' },
});
