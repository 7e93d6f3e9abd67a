import { NavigationBar } from 'expo-navigation-bar';

import type { SystemNavigationBar } from './navigationBar.types';

export const systemNavigationBar: SystemNavigationBar = {
  setDarkButtons: (dark) => NavigationBar.setStyle(dark ? 'dark' : 'light'),
};
