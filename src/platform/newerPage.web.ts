/**
 * The page's own, whose name changes with all that it loads. What it is just loading
 * stands in the head.
 */
const SCRIPT = 'body > script[src*="/_expo/"]';

const LIMIT_MS = 10_000;

const scriptOf = (page: Document) =>
  page.querySelector(SCRIPT)?.getAttribute('src');

/**
 * Whether the application was replaced since this page was loaded. Then files
 * that it still asks for are gone. False where the server isn't reached.
 */
export async function isPageReplaced(): Promise<boolean> {
  try {
    const answer = await fetch(location.href, {
      cache: 'no-store',
      signal: AbortSignal.timeout(LIMIT_MS),
    });
    const text = await answer.text();
    const newest = scriptOf(new DOMParser().parseFromString(text, 'text/html'));
    // Somebody else may answer: a network that wants a sign-in, a broken gateway.
    return Boolean(newest) && newest !== scriptOf(document);
  } catch {
    return false;
  }
}
