import type { SystemNavigationBar } from './navigationBar.types';

export const systemNavigationBar: SystemNavigationBar = {
  setDarkButtons: () => {},
};
