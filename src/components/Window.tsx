import { use, useEffect } from 'react';
import { Modal, type ModalProps } from 'react-native';
import {
  SafeAreaInsetsContext,
  useSafeAreaInsets,
} from 'react-native-safe-area-context';

import { noteWindow } from '../store/appLockState';
import { useNoteOpening } from './bringKeyboard';
import { InsetAboveContext } from './insetAbove';
import { SystemSigns } from './SystemSigns';
import { useBackOverWindow } from './useBackOverWindow';
import { useOpensUnlocked } from './useOpensUnlocked';

type Props = Omit<ModalProps, 'onRequestClose'> & {
  visible: boolean;
  /** What a screen reader calls it when it opens. */
  label: string;
  /** Escape, or the back button. */
  onClose: () => void;
  /** In every theme. */
  isDark?: boolean;
};

/** Covers the whole page, also under the system's bars. */
export function Window({
  visible,
  label,
  onClose,
  isDark,
  children,
  ...props
}: Props) {
  const isOpen = useOpensUnlocked(visible);
  const insets = useSafeAreaInsets();
  const top = insets.top - use(InsetAboveContext);
  const noteShown = useNoteOpening(isOpen);
  useBackOverWindow(isOpen, onClose);
  useEffect(() => (isOpen ? noteWindow() : undefined), [isOpen]);
  return (
    <Modal
      statusBarTranslucent
      navigationBarTranslucent
      {...props}
      visible={isOpen}
      onShow={noteShown}
      onRequestClose={onClose}
      aria-label={label}
    >
      <SystemSigns overDark={isDark} />
      <SafeAreaInsetsContext value={{ ...insets, top }}>
        <InsetAboveContext value={0}>{children}</InsetAboveContext>
      </SafeAreaInsetsContext>
    </Modal>
  );
}
