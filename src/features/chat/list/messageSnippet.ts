const CONTEXT = 30;

type Snippet = { before: string; match: string; after: string };

/** Case-insensitive, at places of the text itself: some letters change length. */
const finderOf = (query: string) =>
  new RegExp(query.replace(/[$()*+.?[\\\]^{|}]/g, '\\$&'), 'iu');

/** The words around what was searched for, in one line. */
export function snippetOf(content: string | null, query: string): Snippet {
  const text = (content ?? '').replace(/\s+/g, ' ');
  const found = finderOf(query.trim()).exec(text);
  if (!found) return { before: text, match: '', after: '' };
  const [match] = found;
  const from = Math.max(0, found.index - CONTEXT);
  // Half an emoji would show as a broken sign.
  const before = text.slice(from, found.index).replace(/^[\udc00-\udfff]/, '');
  return {
    before: from > 0 ? `…${before}` : before,
    match,
    after: text.slice(found.index + match.length),
  };
}
