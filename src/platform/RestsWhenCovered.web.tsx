import { useIsFocused } from 'expo-router';
import type { ReactNode } from 'react';
import { Freeze } from 'react-freeze';

/**
 * Leaves a screen undrawn while another covers it, as phones do: lists would
 * measure their rows, find them without height and draw all that they have.
 */
export const RestsWhenCovered = ({ children }: { children: ReactNode }) => (
  <Freeze freeze={!useIsFocused()}>{children}</Freeze>
);
