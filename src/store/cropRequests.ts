import { create } from 'zustand';

/** Only a square keeps its proportions while it is dragged. */
export type CropShape = 'free' | 'square' | 'original';

export type CropRequest = {
  id: number;
  uri: string;
  shape: CropShape;
  /** Shows a square as the circle that it will be seen in. */
  round: boolean;
  /**
   * A new file, the picture's own address when nothing was cut away, or null
   * when the person backed out.
   */
  finish: (result: string | null) => void;
};

type CropState = { request: CropRequest | null };

export const useCropStore = create<CropState>()(() => ({ request: null }));

let lastId = 0;

/** Lets the person cut a picture, over whatever screen is open. */
export function cropImage(
  uri: string,
  {
    shape = 'free',
    round = false,
  }: { shape?: CropShape; round?: boolean } = {},
): Promise<string | null> {
  useCropStore.getState().request?.finish(null);
  lastId += 1;
  const id = lastId;
  return new Promise((resolve) => {
    const finish = (result: string | null) => {
      if (useCropStore.getState().request?.id === id)
        useCropStore.setState({ request: null });
      resolve(result);
    };
    useCropStore.setState({ request: { id, uri, shape, round, finish } });
  });
}
