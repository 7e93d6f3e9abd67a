/*
 * Draws the row that opens the assistant's screen, with RowAboveChats giving it its shape. The
 * theme picks both the variant of the mark and the arrow's colour, and a press pushes the route,
 * so going back returns to the list.
 */
import { router } from 'expo-router';

import { BrandMark } from '../../../components/brand/BrandMark';
import { Icon } from '../../../components/Icon';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { isDarkTheme } from '../../../theme/themes';
import { RowAboveChats } from './RowAboveChats';

/** Leads to the assistant. */
export function AssistantRow() {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <RowAboveChats
      mark={<BrandMark size={34} onDark={isDarkTheme(theme)} />}
      title={t('chats', 'assistant')}
      subtitle={t('chats', 'assistantHint')}
      end={<Icon name="chevron-forward" size={18} color={theme.textTertiary} />}
      label={t('chats', 'openAssistant')}
      onPress={() => router.push('/assistant')}
    />
  );
}
