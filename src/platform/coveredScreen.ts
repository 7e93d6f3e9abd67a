import { createContext } from 'react';

/** Another screen lies over this one. */
export const CoveredContext = createContext(false);
