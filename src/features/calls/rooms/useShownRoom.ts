import { useShallow } from 'zustand/react/shallow';

import { useRoomStore } from '../../../calls/rooms/roomStore';
import { useAsItWas } from '../kit/useAsItWas';

type Room = ReturnType<typeof useRoomStore.getState>;

/** What the screen draws of a group call. While it closes, that is how it last was. */
export function useShownRoom<Part>(select: (room: Room) => Part): Part {
  const isOver = useRoomStore(({ status }) => status === 'idle');
  return useAsItWas(useRoomStore(useShallow(select)), isOver);
}
