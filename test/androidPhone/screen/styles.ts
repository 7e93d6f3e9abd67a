import Yoga, { type Node } from 'yoga-layout';

import type { Props } from './views';

type Length = number | `${number}%`;
type Apply = (node: Node, value: never) => void;

/** A word of a style, as Yoga numbers it. */
function numberOf(group: string, word: string): never {
  const name = `${group}_${word.replaceAll('-', '_').toUpperCase()}`;
  const constants = Yoga as unknown as Record<string, number | undefined>;
  if (constants[name] === undefined) throw new Error('unknown word');
  return constants[name] as never;
}

const EDGES = {
  '': Yoga.EDGE_ALL,
  Left: Yoga.EDGE_LEFT,
  Top: Yoga.EDGE_TOP,
  Right: Yoga.EDGE_RIGHT,
  Bottom: Yoga.EDGE_BOTTOM,
  Start: Yoga.EDGE_START,
  End: Yoga.EDGE_END,
  Horizontal: Yoga.EDGE_HORIZONTAL,
  Vertical: Yoga.EDGE_VERTICAL,
};

const forEdges = (before: string, after: string, apply: typeof setPadding) =>
  Object.fromEntries(
    Object.entries(EDGES).map(([edge, number]) => [
      before + edge + after,
      (node: Node, value: Length) => apply(node, number, value),
    ]),
  );

const setPadding = (node: Node, edge: (typeof EDGES)[''], value: Length) =>
  node.setPadding(edge, value);

const STYLES: Record<string, Apply> = {
  display: (node, word: string) => node.setDisplay(numberOf('DISPLAY', word)),
  flexDirection: (node, word: string) =>
    node.setFlexDirection(numberOf('FLEX_DIRECTION', word)),
  flexWrap: (node, word: string) => node.setFlexWrap(numberOf('WRAP', word)),
  justifyContent: (node, word: string) =>
    node.setJustifyContent(numberOf('JUSTIFY', word)),
  alignItems: (node, word: string) =>
    node.setAlignItems(numberOf('ALIGN', word)),
  alignSelf: (node, word: string) => node.setAlignSelf(numberOf('ALIGN', word)),
  alignContent: (node, word: string) =>
    node.setAlignContent(numberOf('ALIGN', word)),
  position: (node, word: string) =>
    node.setPositionType(numberOf('POSITION_TYPE', word)),
  overflow: (node, word: string) =>
    node.setOverflow(numberOf('OVERFLOW', word)),

  flex: (node, value: number) => node.setFlex(value),
  flexGrow: (node, value: number) => node.setFlexGrow(value),
  flexShrink: (node, value: number) => node.setFlexShrink(value),
  flexBasis: (node, value: Length) => node.setFlexBasis(value),
  aspectRatio: (node, value: number) => node.setAspectRatio(value),

  width: (node, value: Length) => node.setWidth(value),
  height: (node, value: Length) => node.setHeight(value),
  minWidth: (node, value: Length) => node.setMinWidth(value),
  minHeight: (node, value: Length) => node.setMinHeight(value),
  maxWidth: (node, value: Length) => node.setMaxWidth(value),
  maxHeight: (node, value: Length) => node.setMaxHeight(value),

  gap: (node, value: Length) => void node.setGap(Yoga.GUTTER_ALL, value),
  rowGap: (node, value: Length) => void node.setGap(Yoga.GUTTER_ROW, value),
  columnGap: (node, value: Length) =>
    void node.setGap(Yoga.GUTTER_COLUMN, value),

  ...forEdges('padding', '', setPadding),
  ...forEdges('margin', '', (node, edge, value) => node.setMargin(edge, value)),
  ...forEdges('border', 'Width', (node, edge, value) =>
    node.setBorder(edge, Number(value)),
  ),
  inset: (node, value: Length) => node.setPosition(Yoga.EDGE_ALL, value),
  left: (node, value: Length) => node.setPosition(Yoga.EDGE_LEFT, value),
  top: (node, value: Length) => node.setPosition(Yoga.EDGE_TOP, value),
  right: (node, value: Length) => node.setPosition(Yoga.EDGE_RIGHT, value),
  bottom: (node, value: Length) => node.setPosition(Yoga.EDGE_BOTTOM, value),
  start: (node, value: Length) => node.setPosition(Yoga.EDGE_START, value),
  end: (node, value: Length) => node.setPosition(Yoga.EDGE_END, value),
};

/** Answers what Yoga, and so the phone, refuses. */
export function applyStyles(node: Node, props: Props): string[] {
  const refused: string[] = [];
  for (const [name, value] of Object.entries(props)) {
    const apply = STYLES[name];
    if (!apply || value === null || value === undefined) continue;
    try {
      apply(node, value as never);
    } catch (error) {
      const { message } = error as Error;
      refused.push(`style ${name}: ${JSON.stringify(value)} (${message})`);
    }
  }
  return refused;
}
