import { Linking } from 'react-native';

import type { Links } from './links.types';

export const links: Links = {
  openAsync: (url) => Linking.openURL(url),
  canOpenAsync: (url) => Linking.canOpenURL(url),
};
