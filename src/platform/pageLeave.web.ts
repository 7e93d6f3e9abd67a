let isLeaving = false;
window.addEventListener('pagehide', () => (isLeaving = true));
window.addEventListener('pageshow', () => (isLeaving = false));

/** It is closed or loaded anew. Returns the function that ends the subscription. */
export function onPageLeave(listener: () => void): () => void {
  window.addEventListener('pagehide', listener);
  return () => window.removeEventListener('pagehide', listener);
}

/** What is asked now has to outlive the page. */
export const isPageLeaving = (): boolean => isLeaving;
