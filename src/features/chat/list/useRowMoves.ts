import type { FlashListRef } from '@shopify/flash-list';
import {
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type RefObject,
} from 'react';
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
  list: RefObject<FlashListRef<ConversationPreview> | null>;
  rowHeight: number;
  /** The first row that the person sees. */
  firstSeen: () => number;
};

/**
 * Gives the list a new order together with the places where its rows were seen.
 * They stay there for a moment, and then slide to where they belong.
 */
export function useRowMoves(
  chats: ConversationPreview[],
  { list, rowHeight, firstSeen }: Options,
): Rows {
  const reducedMotion = useReducedMotion();
  const view = useListViewStore();
  const [rows, setRows] = useState<Rows>({ chats, ...AT_REST });
  const shownView = useRef<ChatListView>(view);
  const isSeen = useRef(false);

  useLayoutEffect(() => {
    if (chats === rows.chats) return;
    const isSameList = isSeen.current && shownView.current === view;
    shownView.current = view;
    const from = firstSeen();
    const followed = isSameList ? rowsToFollow(rows.chats, chats, from) : 0;
    // Otherwise the list follows the first row wherever that goes.
    if (followed === 0) list.current?.prepareForLayoutAnimationRender();
    if (!isSameList || reducedMotion) return setRows({ chats, ...AT_REST });
    const moves = rowMoves(rows.chats, chats, { firstSeen: from, followed });
    const shifts = new Map(leftOf(rows));
    for (const [id, below] of moves)
      shifts.set(id, (shifts.get(id) ?? 0) + below * rowHeight);
    setRows({
      chats,
      shifts,
      inFront: new Set(passing(shifts)),
      slidingSince: null,
    });
  }, [chats, rows, view, list, rowHeight, firstSeen, reducedMotion]);

  const { shifts, slidingSince } = rows;
  useEffect(() => {
    if (shifts.size === 0) return;
    if (slidingSince !== null) {
      const timer = setTimeout(
        () => setRows((now) => ({ ...now, ...AT_REST })),
        motion.standard,
      );
      return () => clearTimeout(timer);
    }
    // What has not been drawn where it was can't slide from there.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() =>
        setRows((now) => ({ ...now, slidingSince: performance.now() })),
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
