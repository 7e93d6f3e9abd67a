/** In browsers a tab can be selected, but a button only pressed. */
export const chosen = (isSelected: boolean | undefined, role = 'button') =>
  role === 'button' && isSelected !== undefined
    ? { 'aria-selected': undefined, 'aria-pressed': isSelected }
    : undefined;
