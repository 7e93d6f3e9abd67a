import * as SplashScreen from 'expo-splash-screen';

const FADE_MS = 350;

/** The picture that the system shows until the application draws. */
export const splash = {
  keep(): void {
    SplashScreen.preventAutoHideAsync().catch(() => undefined);
    SplashScreen.setOptions({ duration: FADE_MS, fade: true });
  },
  hide(): void {
    SplashScreen.hideAsync().catch(() => undefined);
  },
};
