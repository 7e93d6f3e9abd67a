import { createContext } from 'react';

/** How much of a screen's top inset isn't the window's own. */
export const InsetAboveContext = createContext(0);
