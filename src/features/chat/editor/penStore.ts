import { create } from 'zustand';

export const BRUSHES = [4, 9, 16];

type Pen = { color: string; width: number };

/** What one draws and writes with; the next photo finds it as it was. */
export const usePenStore = create<Pen>()(() => ({
  color: '#FFFFFF',
  width: 9,
}));

export const chooseColour = (color: string): void =>
  usePenStore.setState({ color });
