const HIDDEN = '[aria-hidden=true]:has([tabindex="0"], input, textarea)';

/**
 * The neighbours of a tab stand beside the window, ready to be swiped in. Whoever
 * goes through the page by keyboard must not get lost there.
 */
window.addEventListener(
  'keydown',
  ({ key }) => {
    if (key !== 'Tab') return;
    const pages = [...document.querySelectorAll<HTMLElement>(HIDDEN)];
    const passOver = (inert: boolean) =>
      pages.forEach((page) => Object.assign(page, { inert }));
    passOver(true);
    // The browser has moved on by then.
    setTimeout(() => passOver(false));
  },
  { capture: true },
);
