import { createContext } from 'react';

/** Another screen lies over this one. */
export const CoveredContext = createContext(false);

/** The screen is built, and nobody has opened it yet. */
export const BuiltAheadContext = createContext(false);
