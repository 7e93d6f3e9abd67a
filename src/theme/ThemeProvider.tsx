import { createContext, useContext, type ReactNode } from 'react';

import { lightTheme, type Theme } from './themes';

const ThemeContext = createContext<Theme>(lightTheme);

/** An inner provider overrides an outer one. */
export function ThemeProvider(props: { value: Theme; children: ReactNode }) {
  return (
    <ThemeContext.Provider value={props.value}>
      {props.children}
    </ThemeContext.Provider>
  );
}

export const useTheme = (): Theme => useContext(ThemeContext);
