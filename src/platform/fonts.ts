import { IBMPlexSansArabic_700Bold } from '@expo-google-fonts/ibm-plex-sans-arabic/700Bold';
import { PlusJakartaSans_700Bold } from '@expo-google-fonts/plus-jakarta-sans/700Bold';
import { PlusJakartaSans_800ExtraBold } from '@expo-google-fonts/plus-jakarta-sans/800ExtraBold';
import Ionicons from '@expo/vector-icons/Ionicons';
import { isLoaded, loadAsync } from 'expo-font';

import type { Fonts } from './fonts.types';

export const fonts: Fonts = {
  everywhere: [
    { PlusJakartaSans_700Bold },
    { PlusJakartaSans_800ExtraBold },
    Ionicons.font,
    { WendralEmoji: require('../../assets/fonts/WendralEmoji.ttf') },
  ],
  forArabic: [{ IBMPlexSansArabic_700Bold }],
  isLoaded,
  loadAsync,
};
