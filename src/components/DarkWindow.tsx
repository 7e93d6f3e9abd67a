import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';

import { useAppearanceStore } from '../theme/appearanceStore';
import { applyAccent, darkTheme } from '../theme/themes';
import { ThemeProvider } from '../theme/ThemeProvider';
import { WindowToasts } from './Toast';
import { Window } from './Window';

type Props = {
  /** What a screen reader calls it when it opens. */
  label: string;
  onClose: () => void;
  children: ReactNode;
};

/** For photos and videos: the whole screen, dark in every theme. */
export function DarkWindow({ label, onClose, children }: Props) {
  const accentKey = useAppearanceStore((state) => state.accentKey);
  return (
    <Window
      visible
      transparent
      isDark
      animationType="slide"
      label={label}
      onClose={onClose}
    >
      <ThemeProvider value={applyAccent(darkTheme, accentKey, 'dark')}>
        <GestureHandlerRootView style={styles.screen}>
          {children}
          <View style={styles.belowTools}>
            <WindowToasts />
          </View>
        </GestureHandlerRootView>
      </ThemeProvider>
    </Window>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#000000' },
  belowTools: {
    ...StyleSheet.absoluteFill,
    top: 60,
    pointerEvents: 'box-none',
  },
});
