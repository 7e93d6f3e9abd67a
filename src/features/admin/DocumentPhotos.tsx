import { useEffect, useState } from 'react';
import {
  ActivityIndicator,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from 'react-native';

import { ForeignPicture } from '../../components/ForeignPicture';
import { Icon } from '../../components/Icon';
import { Pressable } from '../../components/Pressable';
import { Window } from '../../components/Window';
import { passingPicture } from '../../platform/passingPicture';
import { useTheme } from '../../theme/ThemeProvider';
import { radius, spacing, typography } from '../../theme/tokens';
import type { PendingVerification } from '../verification/identityVerification';

type Photo = { label: string; url: string };

/** What somebody proves their name with. Nothing of it stays on this device. */
export function DocumentPhotos({ request }: { request: PendingVerification }) {
  const { documentUrl, selfieUrl } = request;
  const [opened, setOpened] = useState<Photo>();
  const photos = [
    { label: 'Document', url: documentUrl },
    { label: 'Selfie', url: selfieUrl },
  ].filter((photo): photo is Photo => photo.url !== null);
  if (photos.length === 0) return null;
  return (
    <View style={styles.row}>
      {photos.map((photo) => (
        <Thumbnail
          key={photo.label}
          photo={photo}
          onPress={() => setOpened(photo)}
        />
      ))}
      {opened && (
        <Preview photo={opened} onClose={() => setOpened(undefined)} />
      )}
    </View>
  );
}

function Thumbnail(props: { photo: Photo; onPress: () => void }) {
  const theme = useTheme();
  const { label, url } = props.photo;
  return (
    <View style={styles.photo}>
      <Pressable
        aria-label={`Open the ${label.toLowerCase()}`}
        onPress={props.onPress}
        style={({ pressed }) => [
          styles.frame,
          { backgroundColor: theme.surfaceRaised },
          pressed && styles.pressed,
        ]}
      >
        <PassingImage url={url} fit="cover" color={theme.textSecondary} />
      </Pressable>
      <Text style={[styles.label, { color: theme.textSecondary }]}>
        {label}
      </Text>
    </View>
  );
}

function Preview(props: { photo: Photo; onClose: () => void }) {
  const { height } = useWindowDimensions();
  return (
    <Window
      visible
      transparent
      isDark
      animationType="fade"
      label={props.photo.label}
      onClose={props.onClose}
    >
      <Pressable
        aria-label="Close the photo"
        onPress={props.onClose}
        style={styles.backdrop}
      >
        <View style={[styles.full, { height: height * 0.8 }]}>
          <PassingImage url={props.photo.url} fit="contain" color="#FFFFFF" />
        </View>
      </Pressable>
    </Window>
  );
}

type ImageProps = { url: string; fit: 'cover' | 'contain'; color: string };

function PassingImage({ url, fit, color }: ImageProps) {
  const [address, setAddress] = useState<string>();
  const [state, setState] = useState<'loading' | 'drawn' | 'failed'>('loading');

  useEffect(() => {
    const opening = passingPicture.openAsync(url);
    let isWanted = true;
    opening.then(
      (opened) => isWanted && setAddress(opened),
      () => isWanted && setState('failed'),
    );
    return () => {
      isWanted = false;
      opening.then(passingPicture.close, () => undefined);
    };
  }, [url]);

  if (state === 'failed')
    return (
      <View style={styles.middle}>
        <Icon name="cloud-offline-outline" size={24} color={color} />
        <Text style={[styles.failed, { color }]}>
          Not loaded. Links end after ten minutes: reload the page.
        </Text>
      </View>
    );
  return (
    <>
      {state === 'loading' && (
        <View style={styles.middle}>
          <ActivityIndicator color={color} />
        </View>
      )}
      {address !== undefined && (
        <ForeignPicture
          address={address}
          fit={fit}
          onDrawn={() => setState('drawn')}
          onFailed={() => setState('failed')}
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: spacing.md, marginTop: spacing.sm },
  photo: { flex: 1, gap: spacing.xs },
  frame: { aspectRatio: 1.4, borderRadius: radius.md, overflow: 'hidden' },
  pressed: { opacity: 0.8 },
  label: { fontSize: typography.sizeXs, textAlign: 'center' },
  backdrop: {
    flex: 1,
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.92)',
  },
  full: { width: '100%' },
  middle: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.xs,
    padding: spacing.sm,
  },
  failed: { fontSize: typography.sizeXs, textAlign: 'center' },
});
