// Lays views out with Yoga, the engine that the phone uses too.
import Yoga, { type MeasureFunction, type Node } from 'yoga-layout';

import { applyStyles } from './styles';
import type { Frame, View } from './views';

export const SCREEN = { width: 412, height: 892 };
export const INSETS = { top: 24, left: 0, right: 0, bottom: 24 };

const config = Yoga.Config.create();
config.setUseWebDefaults(false);

/** No font is read here: each letter is half as wide as high. */
function textSize(view: View): MeasureFunction {
  const { fontSize, lineHeight, numberOfLines, text, placeholder } =
    view.props as Record<string, number | undefined>;
  const size = fontSize ?? 14;
  const shown = view.isField ? String(text ?? placeholder ?? '') : view.text;
  return (width, mode) => {
    const limit = mode === Yoga.MEASURE_MODE_UNDEFINED ? Infinity : width;
    const rows = shown.split('\n').map((row) => row.length * size * 0.5);
    const lines = rows.reduce(
      (sum, row) => sum + Math.max(1, Math.ceil(row / limit)),
      0,
    );
    return {
      width:
        mode === Yoga.MEASURE_MODE_EXACTLY
          ? width
          : Math.min(Math.max(...rows), limit),
      height:
        Math.min(lines, numberOfLines || Infinity) * (lineHeight ?? size * 1.3),
    };
  };
}

function prepare(view: View, faults: Set<string>): Node {
  const node = Yoga.Node.create(config);
  for (const refused of applyStyles(node, view.props)) faults.add(refused);
  // A browser draws it anywhere; Android ends the application over it.
  if (view.name === 'RCTRawText') faults.add(`"${view.text}" outside <Text>`);
  if (view.name === 'RNSScreen') {
    node.setPositionType(Yoga.POSITION_TYPE_ABSOLUTE);
    node.setWidth(SCREEN.width);
    node.setHeight(SCREEN.height);
  }
  if (view.name.endsWith('ScrollView')) node.setOverflow(Yoga.OVERFLOW_SCROLL);

  if (view.isText || view.isField) node.setMeasureFunc(textSize(view));
  else
    view.children.forEach((child, index) =>
      node.insertChild(prepare(child, faults), index),
    );
  return node;
}

const isSame = (a: Frame | undefined, b: Frame) =>
  a?.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;

/** Answers the views whose frames have changed. */
function settle(view: View, node: Node, around: Frame): View[] {
  const { left, top, width, height } = node.getComputedLayout();
  const frame = { x: left, y: top, width, height };
  const moved = isSame(view.identity.frame, frame) ? [] : [view];
  view.place = { ...frame, x: around.x + left, y: around.y + top };
  view.identity.frame = frame;
  view.identity.shown = view;
  const inner = view.isText || view.isField ? [] : view.children;
  return moved.concat(
    inner.flatMap((child, index) =>
      settle(child, node.getChild(index), view.place),
    ),
  );
}

export function layOut(views: View[], faults: Set<string>): View[] {
  const screen = Yoga.Node.create(config);
  views.forEach((view, index) =>
    screen.insertChild(prepare(view, faults), index),
  );
  screen.calculateLayout(SCREEN.width, SCREEN.height, Yoga.DIRECTION_LTR);
  const moved = views.flatMap((view, index) =>
    settle(view, screen.getChild(index), { x: 0, y: 0, ...SCREEN }),
  );
  screen.freeRecursive();
  return moved;
}
