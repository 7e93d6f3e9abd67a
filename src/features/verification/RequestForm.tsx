import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Button } from '../../components/Button';
import { Chip } from '../../components/Chip';
import { PhotoSourceSheet } from '../../components/PhotoSourceSheet';
import { SectionHeader } from '../../components/SectionHeader';
import { useBusy } from '../../components/useBusy';
import { useTranslation } from '../../i18n';
import type { PlainKey } from '../../i18n/types';
import { showFailure } from '../../store/dialogs';
import { showToast } from '../../store/toasts';
import { spacing } from '../../theme/tokens';
import {
  DOCUMENT_LABELS,
  type DocumentType,
  submitVerification,
} from './identityVerification';
import { PhotoSlot } from './PhotoSlot';
import { type PhotoKind, useIdentityPhotos } from './useIdentityPhotos';

type Words = Record<'name' | 'photo', PlainKey<'verifyScreen'>>;
const WORDS: Record<DocumentType, Words> = {
  id_card: { name: 'docIdCard', photo: 'photoIdCard' },
  passport: { name: 'docPassport', photo: 'photoPassport' },
  driving_licence: { name: 'docDrivingLicence', photo: 'photoDrivingLicence' },
};
// `Object.keys` forgets which they are.
const TYPES = Object.keys(DOCUMENT_LABELS) as DocumentType[];

export function RequestForm({ onSent }: { onSent: () => void }) {
  const { t } = useTranslation();
  const [type, setType] = useState<DocumentType>('id_card');
  const { photos, choose, clear, hold } = useIdentityPhotos();
  const [choosing, setChoosing] = useState<PhotoKind | null>(null);
  const [isSending, whileSending] = useBusy();

  async function send(): Promise<void> {
    if (!photos.document) return;
    const release = hold();
    try {
      await submitVerification(type, photos.document, photos.selfie);
      showToast(t('verifyScreen', 'sent'), 'success');
      clear();
      onSent();
    } catch (error) {
      showFailure(t('verifyScreen', 'sendFailed'), error);
    } finally {
      release();
    }
  }

  return (
    <View style={styles.form}>
      <View>
        <SectionHeader title={t('verifyScreen', 'document')} />
        <View style={styles.chips}>
          {TYPES.map((each) => (
            <Chip
              key={each}
              outlined
              label={t('verifyScreen', WORDS[each].name)}
              active={each === type}
              onPress={() => setType(each)}
            />
          ))}
        </View>
      </View>
      <PhotoSlot
        testID="verify-document"
        label={t('verifyScreen', WORDS[type].photo)}
        hint={t('verifyScreen', 'cornersHint')}
        photo={photos.document}
        onPress={() => setChoosing('document')}
      />
      <PhotoSlot
        testID="verify-selfie"
        label={t('verifyScreen', 'selfieRecommended')}
        hint={t('verifyScreen', 'faceHint')}
        photo={photos.selfie}
        onPress={() => setChoosing('selfie')}
      />
      <Button
        testID="verify-send"
        variant="gradient"
        size="lg"
        label={t('verifyScreen', 'sendForReview')}
        disabled={!photos.document}
        isLoading={isSending}
        onPress={() => whileSending(send)}
        style={styles.send}
      />
      {(['document', 'selfie'] as const).map((kind) => (
        <PhotoSourceSheet
          key={kind}
          visible={choosing === kind}
          title={t(
            'verifyScreen',
            kind === 'document' ? 'photoOfDocument' : 'selfie',
          )}
          words={{
            camera: t('sheets', 'takePhoto'),
            library: t('accountScreen', 'chooseGallery'),
            cancel: t('common', 'cancel'),
          }}
          onClose={() => setChoosing(null)}
          onChoose={(source) => void choose(kind, source)}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  form: { gap: spacing.md },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  send: { marginTop: spacing.sm },
});
