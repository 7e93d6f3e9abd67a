import { useState } from 'react';
import { StyleSheet, TextInput, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { IconButton } from '../../../components/IconButton';
import { noOutline } from '../../../components/noOutline';
import { useTranslation } from '../../../i18n';
import { parseYoutubeId } from '../../../messages/watchInvite';
import { clipboard } from '../../../platform/clipboard';
import { showToast } from '../../../store/toasts';
import { fieldFill } from '../../../theme/themes';
import { useTheme } from '../../../theme/ThemeProvider';
import { spacing, typography } from '../../../theme/tokens';

type Props = { hasVideo: boolean; onStart: (videoId: string) => void };

/** Takes a video's address, typed or copied. */
export function LinkRow({ hasVideo, onStart }: Props) {
  const { t } = useTranslation();
  const theme = useTheme();
  const [text, setText] = useState('');
  const placeholder = t('watch', hasVideo ? 'playElse' : 'pasteYoutube');

  function start() {
    const videoId = parseYoutubeId(text);
    if (videoId === null) return showToast(t('watch', 'pasteLink'), 'error');
    setText('');
    onStart(videoId);
  }

  async function paste() {
    // A browser may refuse.
    const copied = await clipboard.readTextAsync().catch(() => '');
    const videoId = parseYoutubeId(copied);
    if (videoId === null) showToast(t('watch', 'nothingCopied'), 'error');
    else onStart(videoId);
  }

  return (
    <View
      style={[
        styles.row,
        { backgroundColor: fieldFill(theme), borderColor: theme.border },
      ]}
    >
      <Icon name="logo-youtube" size={22} color="#FF0033" />
      <TextInput
        aria-label={placeholder}
        placeholder={placeholder}
        placeholderTextColor={theme.textTertiary}
        value={text}
        onChangeText={setText}
        onSubmitEditing={start}
        returnKeyType="go"
        inputMode="url"
        autoCapitalize="none"
        autoCorrect={false}
        underlineColorAndroid="transparent"
        style={[
          styles.field,
          { color: theme.textPrimary, fontSize: typography.sizeSm },
        ]}
      />
      {text === '' ? (
        <IconButton
          icon="clipboard-outline"
          label={t('watch', 'paste')}
          tint={theme.brand}
          onPress={() => void paste()}
        />
      ) : (
        <IconButton
          icon="play-circle"
          label={t('viewer', 'play')}
          tint={theme.brand}
          onPress={start}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 52,
    paddingStart: 14,
    paddingEnd: 4,
    borderWidth: 1,
    borderRadius: 26,
  },
  field: {
    flex: 1,
    alignSelf: 'stretch',
    minWidth: 0,
    paddingVertical: 0,
    ...noOutline,
  },
});
