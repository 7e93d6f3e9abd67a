import { useEffect } from 'react';
import { Modal, type ModalProps } from 'react-native';

import { noteWindow } from '../store/appLockState';
import { useBackOverWindow } from './useBackOverWindow';
import { useOpensUnlocked } from './useOpensUnlocked';

type Props = Omit<ModalProps, 'onRequestClose'> & {
  visible: boolean;
  /** Escape, or the back button. */
  onClose: () => void;
};

/** Covers the whole page, also under the system's bars. */
export function Window({ visible, onClose, ...props }: Props) {
  const isOpen = useOpensUnlocked(visible);
  useBackOverWindow(isOpen, onClose);
  useEffect(() => (isOpen ? noteWindow() : undefined), [isOpen]);
  return (
    <Modal
      statusBarTranslucent
      navigationBarTranslucent
      {...props}
      visible={isOpen}
      onRequestClose={onClose}
    />
  );
}
