import { useRef, useState } from 'react';

import type { ImageSize } from '../../../platform/imageEditor.types';
import type { PhotoStroke } from '../../../platform/photoPainter.types';
import {
  type Label,
  type LabelLayout,
  type Layers,
  photoDrawing,
  withoutLastStroke,
  withStroke,
} from './drawing';
import { LABEL_LINE } from '../../../components/photoTools/labelLook';

/** Of the photo's height, above its middle: the keyboard has just left there. */
const FIRST_PLACE = -0.05;

/** What lies on the photo: lines, and words above them. */
export function useDrawing() {
  const [layers, setLayers] = useState<Layers>([]);
  const [labels, setLabels] = useState<Label[]>([]);
  const [activeId, setActiveId] = useState<number | null>(null);
  const layouts = useRef(new Map<number, LabelLayout>());
  const lastId = useRef(0);

  return {
    layers,
    labels,
    activeId,
    setActiveId,
    isEmpty: layers.length === 0 && labels.length === 0,
    addStroke: (stroke: PhotoStroke) =>
      setLayers((before) => withStroke(before, stroke)),
    undo: () => setLayers(withoutLastStroke),
    addLabel(text: string, color: string, sheet: ImageSize): void {
      lastId.current += 1;
      let y = FIRST_PLACE * sheet.height;
      // Not on top of those that still lie where they came.
      while (labels.some((other) => other.x === 0 && other.y === y))
        y += LABEL_LINE;
      const label = { text, color, scale: 1, x: 0, y };
      setLabels([...labels, { ...label, id: lastId.current }]);
    },
    changeLabel: (id: number, change: Partial<Label>) =>
      setLabels((before) =>
        before.map((label) =>
          label.id === id ? { ...label, ...change } : label,
        ),
      ),
    removeLabel(id: number): void {
      setLabels((before) => before.filter((label) => label.id !== id));
      setActiveId(null);
    },
    noteLayout: (id: number, layout: LabelLayout) =>
      void layouts.current.set(id, layout),
    clear(): void {
      setLayers([]);
      setLabels([]);
      setActiveId(null);
    },
    onSheet: (sheet: ImageSize) =>
      photoDrawing(
        sheet,
        layers,
        labels.map((label) => {
          const layout = layouts.current.get(label.id);
          if (!layout) throw new Error('Words that nobody has seen yet');
          return { ...label, layout };
        }),
      ),
  };
}

export type Drawing = ReturnType<typeof useDrawing>;
