import { useEffect, useRef } from 'react';

import { dateDialog } from '../platform/dateDialog';
import type { DayDialogProps } from './DayDialog.types';

/** Asks for a day as soon as it is drawn: the phone has a calendar for that. */
export function DayDialog(props: DayDialogProps) {
  const asked = useRef(props);
  useEffect(() => {
    const { value, earliest, onChoose, onClose } = asked.current;
    const report = (error: unknown) =>
      console.warn('[DayDialog] The phone has no dialog:', error);
    let isAsking = true;
    dateDialog
      .askAsync({ part: 'date', value, earliest })
      .then((chosen) => {
        if (chosen && isAsking) onChoose(chosen);
      }, report)
      .finally(() => {
        if (isAsking) onClose();
        isAsking = false;
      });
    // It would go on standing over the lock, or over another screen.
    return () => {
      if (isAsking) dateDialog.closeAsync('date').catch(report);
      isAsking = false;
    };
  }, []);
  return null;
}
