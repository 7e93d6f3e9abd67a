import { Modal } from 'react-native';

import type { TopWindowProps } from './TopWindow.types';

/**
 * Covers everything, other windows too: the one that opened last lies on top.
 * Nothing below can be reached.
 */
export const TopWindow = ({ onBack, children }: TopWindowProps) => (
  <Modal
    visible
    transparent
    animationType="none"
    statusBarTranslucent
    navigationBarTranslucent
    onRequestClose={onBack}
  >
    {children}
  </Modal>
);
