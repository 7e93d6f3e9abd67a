import { getStringAsync, setStringAsync } from 'expo-clipboard';

export const clipboard = {
  readTextAsync: (): Promise<string> => getStringAsync(),
  /** False when the browser refused. */
  writeTextAsync: (text: string): Promise<boolean> => setStringAsync(text),
};
