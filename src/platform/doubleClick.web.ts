let pressed: EventTarget | null = null;

/**
 * Whoever double-clicks by habit would mark the whole text of the screen that the
 * first press has opened.
 */
function markNothingNew(event: MouseEvent): void {
  if (event.detail < 2) pressed = event.target;
  else if (event.target !== pressed) event.preventDefault();
}

window.addEventListener('mousedown', markNothingNew, true);
