/** A module runs when it is first used: screen readers must see the region first. */
const REGION_MS = 150;
/** By then a screen reader has taken it, and nobody comes upon it later. */
const KEPT_MS = 5_000;

function makeRegion(): HTMLElement {
  const place = document.createElement('div');
  place.style.cssText =
    'position: fixed; width: 1px; height: 1px; clip-path: inset(50%); overflow: hidden';
  const region = document.createElement('div');
  region.ariaLive = 'polite';
  // Closed: what is only said never counts as a text of the page.
  place.attachShadow({ mode: 'closed' }).append(region);
  document.body.append(place);
  return region;
}

// Only what comes into a region that is there already is said.
const region = makeRegion();

/** Has a screen reader say what isn't shown as a text of its own. */
export function sayAloud(text: string): void {
  const line = document.createElement('div');
  line.textContent = text;
  setTimeout(() => region.append(line), REGION_MS);
  setTimeout(() => line.remove(), REGION_MS + KEPT_MS);
}
