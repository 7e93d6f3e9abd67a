import type { ViewProps } from 'react-native';

/** For a row's view, so that its list learns where it stands. */
export const useRowLayout = (
  onLayout: ViewProps['onLayout'],
): ViewProps & { ref?: undefined } => ({ onLayout });
