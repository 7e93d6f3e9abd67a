import { useState } from 'react';
import { RefreshControl } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';

/** What a pull at the top of a list does, and what shows there until it is done. */
export function usePullToRefresh(reload: () => Promise<unknown>) {
  const theme = useTheme();
  const [isRefreshing, setIsRefreshing] = useState(false);

  async function refresh(): Promise<void> {
    setIsRefreshing(true);
    await reload();
    setIsRefreshing(false);
  }

  const refreshControl = (
    <RefreshControl
      refreshing={isRefreshing}
      onRefresh={() => void refresh()}
      tintColor={theme.brand}
      colors={[theme.brand]}
    />
  );
  return { refresh, refreshControl };
}
