import type { View } from './views';

/** The signs between words are read differently from how they are written. */
const wordsOf = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();

const isHidden = ({ props }: View) =>
  props.importantForAccessibility === 'no-hide-descendants';

/** Whether a screen reader halts there, as React Native's view managers tell it to. */
const isStop = ({ isText, isField, props }: View) =>
  isField ||
  props.accessible === true ||
  (isText ? props.selectable : props.focusable) === true;

/** Everything that is read to somebody who goes through these. */
function* heard(views: View[], isSilent = false): Generator<unknown> {
  for (const view of views) {
    if (isHidden(view)) continue;
    const { accessibilityLabel, accessibilityHint } = view.props;
    const halts = isStop(view);
    if (halts) yield* [accessibilityLabel, accessibilityHint];
    // A stop with a label says nothing of what lies inside and is no stop itself.
    const isCovered = halts ? Boolean(accessibilityLabel) : isSilent;
    if (!view.isText) yield* heard(view.children, isCovered);
    else if (!isCovered) yield view.text;
  }
}

function* shown(views: View[]): Generator<string> {
  for (const view of views) {
    if (isHidden(view)) continue;
    if (view.isText) yield view.text;
    else yield* shown(view.children);
  }
}

/** What can be seen in these and is never read, with the stop that it lies in. */
export function* unheard(views: View[]): Generator<string> {
  for (const view of views) {
    if (isHidden(view)) continue;
    if (!isStop(view)) {
      yield* unheard(view.children);
      continue;
    }
    const said = wordsOf([...heard([view])].join(' '));
    for (const text of shown(view.children))
      if (!said.includes(wordsOf(text)))
        yield `"${text}" in "${String(view.props.accessibilityLabel)}"`;
  }
}
