const TICKED = ['checkbox', 'radio', 'switch', 'tab'];

/** The space bar ticks what can be ticked; otherwise it would only scroll. */
export const byKeyboard = (role = 'button') =>
  TICKED.includes(role)
    ? {
        onKeyDown(event: KeyboardEvent) {
          const { key, repeat, target, currentTarget } = event;
          if (key !== ' ' || target !== currentTarget) return;
          event.preventDefault();
          if (!repeat) (currentTarget as HTMLElement).click();
        },
      }
    : undefined;
