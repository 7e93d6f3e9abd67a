import * as Updates from 'expo-updates';
import { DevSettings } from 'react-native';

/** Loads the application's script anew; nothing in memory survives. */
export async function restartRuntime(): Promise<void> {
  if (__DEV__) DevSettings.reload();
  else await Updates.reloadAsync();
}
