/**
 * For what stands beside a field: pressing it leaves the cursor in there, which
 * only browsers have to be told.
 */
export const keepsFocus = {
  onMouseDown: (event: Event) => event.preventDefault(),
} as object;
