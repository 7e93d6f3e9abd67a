import { useRouter } from 'expo-router';
import type { RefObject } from 'react';
import { StyleSheet, Text, type TextInput, View } from 'react-native';

import { useCanopyTint } from '../../../components/Canopy';
import { CanopyButton } from '../../../components/CanopyButton';
import { NfcIcon } from '../../../components/NfcIcon';
import { useTranslation } from '../../../i18n';
import { nfc } from '../../../platform/nfc';
import { BackToSearch, useIsSearchedFromAfar } from './ChatListSearch';

/** Quick ways to people nearby, unless somebody is looking through the chats. */
export function HeaderButtons(props: { search: RefObject<TextInput | null> }) {
  const { t } = useTranslation();
  const router = useRouter();
  if (useIsSearchedFromAfar()) return <BackToSearch field={props.search} />;
  return (
    <View style={styles.row}>
      <CanopyButton
        icon="scan-outline"
        label={t('chats', 'scanQr')}
        onPress={() => router.push('/scan-qr')}
      />
      <CanopyButton
        icon="desktop-outline"
        label={t('chats', 'linkWeb')}
        onPress={() => router.push('/scan-qr?mode=web')}
      />
      {nfc.isSupported() && <NfcButton />}
    </View>
  );
}

function NfcButton() {
  const { t } = useTranslation();
  const router = useRouter();
  const color = useCanopyTint();
  return (
    <CanopyButton
      label={t('chatList', 'nfcLabel')}
      onPress={() => router.push('/nfc-share')}
    >
      <NfcIcon size={20} color={color} />
      <Text style={[styles.label, { color }]}>NFC</Text>
    </CanopyButton>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 8 },
  label: { fontSize: 14, fontWeight: '700' },
});
