let touchedAt = 0;

/**
 * Chromium keeps the last move of a finger that scrolls, and tells it only while the
 * next finger moves, which would seem to jump to where the other one was lifted.
 */
function leaveOutLateMove(event: TouchEvent): void {
  if (event.type === 'touchstart') touchedAt = event.timeStamp;
  else if (event.timeStamp < touchedAt) event.stopImmediatePropagation();
}

window.addEventListener('touchstart', leaveOutLateMove, true);
window.addEventListener('touchmove', leaveOutLateMove, true);
