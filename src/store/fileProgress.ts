import { create } from 'zustand';

/** Finer steps would redraw more often than anybody sees. */
const STEP = 0.03;

type FileProgress = {
  /** The part that has come or gone, 0 to 1, of each file that is on its way. */
  byId: Record<string, number>;
  note: (id: string, part: number) => void;
  end: (id: string) => void;
};

export const useFileProgress = create<FileProgress>()((set) => ({
  byId: {},
  note: (id, part) =>
    set((state) =>
      part >= 1 || part >= (state.byId[id] ?? -1) + STEP
        ? { byId: { ...state.byId, [id]: part } }
        : state,
    ),
  end: (id) =>
    set(({ byId: { [id]: _ended, ...others } }) => ({ byId: others })),
}));
