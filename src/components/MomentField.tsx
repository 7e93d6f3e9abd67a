import { useEffect, useRef } from 'react';

import { dateDialog } from '../platform/dateDialog';
import { onDayAt } from '../utils/onDayAt';
import type { MomentFieldProps } from './MomentField.types';
import { Pressable } from './Pressable';
import { useStableCallback } from './useStableCallback';

/** Chooses a date or a time; what is in it says which is chosen. */
export function MomentField({
  part,
  value,
  onChange,
  earliest,
  label,
  valueText,
  disabled = false,
  style,
  children,
}: MomentFieldProps) {
  const isAsking = useRef(false);
  const choose = useStableCallback((chosen: Date) =>
    onChange(part === 'date' ? onDayAt(chosen, value) : onDayAt(value, chosen)),
  );
  const report = (error: unknown) =>
    console.warn('[MomentField] The phone has no dialog:', error);

  async function ask(): Promise<void> {
    if (isAsking.current) return;
    isAsking.current = true;
    try {
      const chosen = await dateDialog.askAsync({ part, value, earliest });
      if (chosen && isAsking.current) choose(chosen);
    } catch (error) {
      report(error);
    } finally {
      isAsking.current = false;
    }
  }

  // It would go on standing over the lock, or over another screen.
  useEffect(
    () => () => {
      if (!isAsking.current) return;
      isAsking.current = false;
      dateDialog.closeAsync(part).catch(report);
    },
    [part],
  );

  return (
    <Pressable
      aria-label={`${label}, ${valueText}`}
      disabled={disabled}
      onPress={() => void ask()}
      style={({ pressed }) => [style, pressed && { opacity: 0.6 }]}
    >
      {children}
    </Pressable>
  );
}
