import { create } from 'zustand';

export const COLOURS = [
  '#FFFFFF',
  '#000000',
  '#FF3B5C',
  '#FFD400',
  '#2FD566',
  '#2D9CFF',
  '#B14CFF',
];

export const BRUSHES = [4, 9, 16];

type Pen = { color: string; width: number };

/** What one draws and writes with; the next photo finds it as it was. */
export const usePenStore = create<Pen>()(() => ({
  color: '#FFFFFF',
  width: 9,
}));
