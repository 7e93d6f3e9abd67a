import { type ReactNode, use, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import {
  SafeAreaInsetsContext,
  useSafeAreaInsets,
} from 'react-native-safe-area-context';

import { useIsCallInPill } from '../calls/useIsCallInPill';
import { InsetAboveContext } from '../components/insetAbove';
import { CoveredContext } from '../platform/coveredScreen';
import { signedInExtra } from './signedInScreen';

const ReturnToCall = signedInExtra((part) => part.ReturnToCall);

/** With a little air around the pill. */
const HEIGHT = 44;

type Props = {
  /** The navigator's header, above which nothing can be drawn. */
  hasHeader: boolean;
  children: ReactNode;
};

/**
 * A screen makes room for the way back to a call, which covers nothing. Its own header
 * reaches up behind it, as behind the status bar.
 */
export function BelowCallPill({ hasHeader, children }: Props) {
  const insets = useSafeAreaInsets();
  const height = useIsCallInPill() ? HEIGHT : 0;
  const isCovered = use(CoveredContext);
  const above = hasHeader ? 0 : height;
  const lowered = useMemo(
    () => ({ ...insets, top: insets.top + above }),
    [insets, above],
  );
  return (
    <View style={[styles.screen, { paddingTop: height - above }]}>
      <SafeAreaInsetsContext value={lowered}>
        <InsetAboveContext value={above}>{children}</InsetAboveContext>
      </SafeAreaInsetsContext>
      {height > 0 && !isCovered && (
        <View style={[styles.pill, { top: hasHeader ? 0 : insets.top }]}>
          <ReturnToCall />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  pill: {
    position: 'absolute',
    start: 0,
    end: 0,
    height: HEIGHT,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
});
