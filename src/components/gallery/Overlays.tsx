import { useState } from 'react';
import { StyleSheet } from 'react-native';

import { cropImage, type CropShape } from '../../store/cropRequests';
import { askFirst, showAlert } from '../../store/dialogs';
import { askPermissionPrimer } from '../../store/permissionPrimers';
import { showToast } from '../../store/toasts';
import {
  captureFromCamera,
  pickImageFromLibrary,
} from '../../media/mediaPickers';
import { spacing } from '../../theme/tokens';
import { Button } from '../Button';
import { Card } from '../Card';
import { OptionsSheet } from '../OptionsSheet';
import { PhotoSourceSheet, type PhotoSource } from '../PhotoSourceSheet';

const options = [
  { key: 'pin', label: 'Pin', icon: 'pin-outline' },
  { key: 'mute', label: 'Mute', icon: 'notifications-off-outline' },
  { key: 'archive', label: 'Archive', icon: 'archive-outline' },
  { key: 'delete', label: 'Delete', icon: 'trash-outline', destructive: true },
] as const;

const askBeforeDeleting = () =>
  askFirst({
    title: 'Delete this chat?',
    body: 'Its messages leave this phone.',
    yes: 'Delete',
    onYes: () => showToast('Chat deleted', 'success'),
  });

function askWhy() {
  showAlert('Report Omar', 'Why are you reporting?', [
    { text: 'Spam or scam', icon: 'megaphone-outline' },
    { text: 'Harassment or hate', icon: 'hand-left-outline' },
    { text: 'Illegal content', icon: 'warning-outline', style: 'destructive' },
    { text: 'Cancel', style: 'cancel' },
  ]);
}

async function crop(shape: CropShape, source: PhotoSource = 'library') {
  const picked = await (source === 'camera'
    ? captureFromCamera('photo')
    : pickImageFromLibrary());
  if (!picked) return;
  const round = shape === 'square';
  const result = await cropImage(picked.uri, { shape, round });
  showToast(result ? 'Cropped' : 'Nothing chosen');
}

export function Overlays() {
  const [open, setOpen] = useState<'options' | 'photo' | null>(null);
  const close = () => setOpen(null);
  const chosen = (key: string) => showToast(`Chosen: ${key}`);
  const actions: [string, () => void][] = [
    ['Options', () => setOpen('options')],
    ['Photo source', () => setOpen('photo')],
    ['Message', () => showAlert('You are offline', 'Try again later.')],
    ['Question', askBeforeDeleting],
    ['Choices', askWhy],
    ['Toast', () => showToast('Link copied')],
    ['Success', () => showToast('Settings saved', 'success')],
    ['Error', () => showToast('Could not send the code. Try again.', 'error')],
    [
      'Permission',
      () =>
        void askPermissionPrimer({
          icons: ['camera', 'images'],
          message:
            'To take photos and videos, allow Wendral to use your camera.',
        }),
    ],
    ['Crop freely', () => void crop('free')],
    ['Crop round', () => void crop('square')],
  ];
  return (
    <Card style={styles.card}>
      {actions.map(([label, onPress]) => (
        <Button
          key={label}
          size="sm"
          variant="outline"
          label={label}
          onPress={onPress}
        />
      ))}
      <OptionsSheet
        visible={open === 'options'}
        title="Amal Khoury"
        options={options}
        onClose={close}
        onSelect={chosen}
      />
      <PhotoSourceSheet
        canRemove
        visible={open === 'photo'}
        onClose={close}
        onChoose={(source) =>
          source === 'remove' ? chosen(source) : void crop('square', source)
        }
      />
    </Card>
  );
}

const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: spacing.md,
    padding: spacing.lg,
  },
});
