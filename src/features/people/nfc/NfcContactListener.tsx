import { useEffect } from 'react';
import { StyleSheet } from 'react-native';

import { LiveRegion } from '../../../components/LiveRegion';
import { appState } from '../../../platform/appState';
import { nfc } from '../../../platform/nfc';
import { useAuthStore } from '../../../services/authStore';
import { contactQrPayload } from '../contactLink';
import { NfcBanner } from './NfcBanner';
import { useNfcStore } from './nfcStore';
import { followLink } from './touches';

/** Lets phones that touch exchange who their owners are, whatever is open. */
export function NfcContactListener() {
  return nfc.isSupported() ? <Exchange /> : null;
}

function useOwnLinks(): void {
  const profile = useAuthStore((state) => state.profile);
  const { username, displayName: name, bio, avatarUrl } = profile ?? {};
  useEffect(() => {
    if (!username) return;
    nfc.offer({
      short: contactQrPayload(username, { via: 'nfc', name }),
      full: contactQrPayload(username, { via: 'nfc', name, bio, avatarUrl }),
    });
    return nfc.withdraw;
  }, [username, name, bio, avatarUrl]);
}

function useOthersLinks(): void {
  useEffect(() => {
    nfc.startListening();
    const stopAppState = appState.onChange((visibility) => {
      if (visibility === 'active') nfc.startListening();
    });
    const stopLinks = nfc.onLink((link) => void followLink(link));
    return () => {
      stopAppState();
      stopLinks();
    };
  }, []);
}

function Exchange() {
  useOwnLinks();
  useOthersLinks();
  const { touch, isScreenActive } = useNfcStore();
  return (
    <LiveRegion style={styles.over}>
      {touch.phase === 'found' && !isScreenActive && (
        <NfcBanner key={touch.person.id} {...touch} />
      )}
    </LiveRegion>
  );
}

const styles = StyleSheet.create({
  over: { ...StyleSheet.absoluteFill, pointerEvents: 'box-none' },
});
