/** Deeper values break down whatever works through them by calling itself. */
const DEEPEST = 1000;

/** Reads what somebody sent; throws a SyntaxError when it isn't fit for use. */
export function readJson(text: string): unknown {
  const content: unknown = JSON.parse(text);
  // Each level takes two brackets: few texts are long enough to be looked through.
  if (text.length <= 2 * DEEPEST) return content;
  let level = [content];
  for (let depth = 0; level.length > 0; depth += 1) {
    if (depth > DEEPEST) throw new SyntaxError('JSON is nested too deeply');
    level = level.flatMap((value) =>
      value instanceof Object ? Object.values(value) : [],
    );
  }
  return content;
}
