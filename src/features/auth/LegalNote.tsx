import { StyleSheet, Text } from 'react-native';

import { byKeyboard } from '../../components/byKeyboard';
import { useTranslation } from '../../i18n';
import { openOvuLink, OVU_PRIVACY, OVU_TERMS } from '../../services/links';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing } from '../../theme/tokens';

export function LegalNote() {
  const theme = useTheme();
  const { t } = useTranslation();
  const link = (text: string, address: string | null) =>
    address ? (
      <Text
        role="link"
        {...byKeyboard('link')}
        onPress={() => openOvuLink(address)}
        style={[styles.link, { color: theme.brand }]}
      >
        {text}
      </Text>
    ) : (
      text
    );
  return (
    <Text style={[styles.note, { color: theme.textSecondary }]}>
      {t('login', 'agreePrefix')}
      {link(t('login', 'termsOfUse'), OVU_TERMS)}
      {t('login', 'agreeAnd')}
      {link(t('login', 'privacyPolicy'), OVU_PRIVACY)}.
    </Text>
  );
}

const styles = StyleSheet.create({
  note: {
    fontSize: 13,
    lineHeight: 19,
    textAlign: 'center',
    marginTop: spacing.md,
  },
  link: { fontWeight: '600' },
});
