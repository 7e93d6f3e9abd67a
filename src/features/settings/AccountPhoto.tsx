import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { PhotoButton } from '../../components/PhotoButton';
import {
  type PhotoSource,
  PhotoSourceSheet,
} from '../../components/PhotoSourceSheet';
import { Pressable } from '../../components/Pressable';
import { t, useTranslation } from '../../i18n';
import { useAuthStore } from '../../services/authStore';
import { askFirst, showAlert } from '../../store/dialogs';
import { useTheme } from '../../theme/ThemeProvider';
import { nameStyle, spacing, typography } from '../../theme/tokens';
import { settingsPhotoWords, useOwnPhoto } from '../people/useOwnPhoto';

/** The own profile picture and name, and what changes the picture. */
export function AccountPhoto() {
  const theme = useTheme();
  const { t } = useTranslation();
  const name = useAuthStore((state) => state.profile?.displayName) ?? '';
  const { photo, isBusy, change } = useOwnPhoto(tellPhotoFailed);
  const [isChoosing, setIsChoosing] = useState(false);
  const askToRemove = () =>
    askFirst({
      title: t('accountScreen', 'removePhotoQuestion'),
      body: t('accountScreen', 'removePhotoBody'),
      yes: t('contactInfo', 'remove'),
      onYes: () => void change('remove'),
    });

  return (
    <View style={styles.column}>
      <PhotoButton
        testID="own-photo"
        size={96}
        name={name}
        photo={photo}
        label={t('accountScreen', photo ? 'changePhoto' : 'addPhoto')}
        isBusy={isBusy}
        onPress={() => setIsChoosing(true)}
      />
      <Text
        style={[
          styles.name,
          nameStyle(name, 'bold', -0.2),
          { color: theme.textPrimary },
        ]}
      >
        {name || '…'}
      </Text>
      {photo && (
        <Pressable disabled={isBusy} onPress={askToRemove} reach={[12, 12]}>
          <Text style={[styles.remove, { color: theme.danger }]}>
            {t('accountScreen', 'removePhoto')}
          </Text>
        </Pressable>
      )}
      <PhotoSourceSheet
        visible={isChoosing}
        words={settingsPhotoWords()}
        canRemove={photo !== null}
        onClose={() => setIsChoosing(false)}
        onChoose={(source) =>
          source === 'remove' ? askToRemove() : void change(source)
        }
      />
    </View>
  );
}

const tellPhotoFailed = (source: PhotoSource) =>
  source === 'remove'
    ? showAlert(
        t('accountScreen', 'removePhotoFailed'),
        t('contactInfo', 'tryAgain'),
      )
    : showAlert(
        t('accountScreen', 'photoFailed'),
        t('accountScreen', 'somethingWrong'),
      );

const styles = StyleSheet.create({
  column: { alignItems: 'center', gap: spacing.sm },
  name: { fontSize: typography.sizeLg, textAlign: 'center' },
  remove: { fontSize: typography.sizeSm, fontWeight: '600' },
});
