import { useEffect, useState } from 'react';

import { useReducedMotion } from '../../../components/useReducedMotion';
import type { ConversationPreview } from '../../../database/records';
import { motion } from '../../../theme/tokens';

/** Enough to see whether anything moves on the screen. */
const LOOKED_AT = 20;

/** One chat moved, came or went. Another selection is simply another list. */
const isRearranged = (
  before: ConversationPreview[],
  now: ConversationPreview[],
): boolean =>
  Math.abs(now.length - before.length) <= 1 &&
  now.slice(0, LOOKED_AT).some(({ id }, place) => id !== before[place]?.id);

/** True from a change of the chats' order until all rows have arrived. */
export function useIsMoving(
  chats: ConversationPreview[],
  isAtTop: boolean,
): boolean {
  const reducedMotion = useReducedMotion();
  const [shown, setShown] = useState(chats);
  const [isMoving, setIsMoving] = useState(false);
  if (chats !== shown) {
    setShown(chats);
    if (isRearranged(shown, chats)) setIsMoving(true);
  }
  useEffect(() => {
    if (!isMoving) return;
    const timer = setTimeout(() => setIsMoving(false), motion.standard);
    return () => clearTimeout(timer);
  }, [isMoving, chats]);
  return isMoving && isAtTop && !reducedMotion;
}
