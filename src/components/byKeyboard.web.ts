const TICKED = ['checkbox', 'radio', 'switch', 'tab'];

const keyFor = (role: string) => {
  if (TICKED.includes(role)) return ' ';
  return role === 'link' ? 'Enter' : null;
};

/**
 * The space bar ticks what can be ticked, and Enter follows links. By themselves
 * browsers do so only with elements of their own.
 */
export function byKeyboard(role = 'button') {
  const pressedBy = keyFor(role);
  return pressedBy === null
    ? undefined
    : {
        onKeyDown(event: KeyboardEvent) {
          const { key, repeat, target, currentTarget } = event;
          if (key !== pressedBy || target !== currentTarget) return;
          event.preventDefault();
          if (!repeat) (currentTarget as HTMLElement).click();
        },
      };
}
