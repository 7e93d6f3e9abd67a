import {
  startTransition,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useWindowDimensions } from 'react-native';
import { Easing } from 'react-native-reanimated';

import { useReducedMotion } from '../../../components/useReducedMotion';
import type { ConversationPreview } from '../../../database/records';
import { motion } from '../../../theme/tokens';
import { useListViewStore } from './listView';
import type { ChatListView } from './visibleChats';
import { passing, rowMoves, rowsToFollow } from './rowMoves';

type Shifts = ReadonlyMap<string, number>;

export type Rows = {
  chats: ConversationPreview[];
  /** By how many rows the list scrolls with those that the person sees. */
  followed: number;
  /** How far below its place a row is seen, in points. */
  shifts: Shifts;
  /** These cover what they pass. */
  inFront: ReadonlySet<string>;
  /** When they began to slide to their places. */
  slidingSince: number | null;
};

const AT_REST = {
  shifts: new Map(),
  inFront: new Set<string>(),
  slidingSince: null,
};

const ease = Easing.bezierFn(0, 0, 0.58, 1);

/** What is left of each way when another change comes in between. */
function leftOf({ shifts, slidingSince }: Rows): Shifts {
  if (slidingSince === null) return shifts;
  const passed = (performance.now() - slidingSince) / motion.standard;
  const left = 1 - ease(Math.min(1, passed));
  return new Map([...shifts].map(([id, shift]) => [id, shift * left]));
}

type Options = {
  rowHeight: number;
  /** The first row that the person sees. */
  firstSeen: () => number;
};

/**
 * Gives the list a new order together with the places where its rows were seen.
 * They stay there for a moment, and then slide to where they belong. React draws
 * them between the frames: dozens of chats may have changed.
 */
export function useRowMoves(
  chats: ConversationPreview[],
  { rowHeight, firstSeen }: Options,
): Rows {
  const reducedMotion = useReducedMotion();
  const view = useListViewStore();
  const inView = Math.ceil(useWindowDimensions().height / rowHeight);
  const [rows, setRows] = useState<Rows>({ chats, followed: 0, ...AT_REST });
  const shownView = useRef<ChatListView>(view);
  const isSeen = useRef(false);

  useLayoutEffect(() => {
    if (chats === rows.chats) return;
    const isSameList = isSeen.current && shownView.current === view;
    shownView.current = view;
    const from = firstSeen();
    // Whoever has chosen other chats waits for them.
    if (!isSameList) return setRows({ chats, followed: 0, ...AT_REST });
    const followed = rowsToFollow(rows.chats, chats, from);
    const shifts = new Map(reducedMotion ? [] : leftOf(rows));
    const moves = reducedMotion
      ? []
      : rowMoves(rows.chats, chats, { firstSeen: from, followed, inView });
    for (const [id, below] of moves)
      shifts.set(id, (shifts.get(id) ?? 0) + below * rowHeight);
    startTransition(() =>
      setRows({
        chats,
        followed,
        shifts,
        inFront: new Set(passing(shifts)),
        slidingSince: null,
      }),
    );
  }, [chats, rows, view, rowHeight, inView, firstSeen, reducedMotion]);

  const { shifts, slidingSince } = rows;
  useEffect(() => {
    if (shifts.size === 0) return;
    /** Unless they have got another order meanwhile. */
    const goOn = (step: Partial<Rows>) =>
      startTransition(() =>
        setRows((now) => (now.shifts === shifts ? { ...now, ...step } : now)),
      );
    if (slidingSince !== null) {
      const timer = setTimeout(() => goOn(AT_REST), motion.standard);
      return () => clearTimeout(timer);
    }
    // What has not been drawn where it was can't slide from there.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() =>
        goOn({ slidingSince: performance.now() }),
      );
    });
    return () => cancelAnimationFrame(frame);
  }, [shifts, slidingSince]);

  // After the first effect: what changed while the list was covered is simply so.
  useLayoutEffect(() => {
    isSeen.current = true;
    return () => {
      isSeen.current = false;
    };
  }, []);
  return rows;
}
