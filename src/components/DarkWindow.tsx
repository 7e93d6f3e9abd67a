import type { ReactNode } from 'react';
import { Modal, StyleSheet } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';

import { useAppearanceStore } from '../theme/appearanceStore';
import { applyAccent, darkTheme } from '../theme/themes';
import { ThemeProvider } from '../theme/ThemeProvider';
import { useBackOverWindow } from './useBackOverWindow';

type Props = { onClose: () => void; children: ReactNode };

/** For photos and videos: the whole screen, dark in every theme. */
export function DarkWindow({ onClose, children }: Props) {
  const accentKey = useAppearanceStore((state) => state.accentKey);
  useBackOverWindow(true, onClose);
  return (
    <Modal
      visible
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      animationType="slide"
      onRequestClose={onClose}
    >
      <ThemeProvider value={applyAccent(darkTheme, accentKey, 'dark')}>
        <GestureHandlerRootView style={styles.screen}>
          {children}
        </GestureHandlerRootView>
      </ThemeProvider>
    </Modal>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#000000' },
});
