import { Image } from 'expo-image';
import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';

import { imageEditor } from '../platform/imageEditor';
import { fetchPicture } from '../platform/networkPicture';
import { isDrawable } from '../utils/isDrawable';
import { useStableCallback } from './useStableCallback';

export type ForeignPictureProps = {
  /** On the network, or in a file that nothing else draws. */
  address: string;
  /** Stays the same when its address changes. */
  name?: string;
  fit: 'cover' | 'contain';
  label?: string;
  fadeMs?: number;
  onDrawn?: () => void;
  onFailed?: () => void;
};

async function openLookedAt(address: string, name?: string): Promise<string> {
  const uri = address.startsWith('file:')
    ? address
    : await fetchPicture(address, name);
  if (isDrawable(await imageEditor.sizeAsync(uri))) return uri;
  throw new Error('The picture is too large');
}

/**
 * Fills its place with a picture of somebody else's that doesn't lie in a chat. Its
 * size is known before it is drawn, and it never moves.
 */
export function ForeignPicture({
  address,
  name,
  fit,
  label,
  fadeMs = 0,
  onDrawn,
  onFailed,
}: ForeignPictureProps) {
  const [opened, setOpened] = useState<{ address: string; uri: string }>();
  const fail = useStableCallback(() => onFailed?.());
  useEffect(() => {
    let isCurrent = true;
    openLookedAt(address, name).then(
      (uri) => isCurrent && setOpened({ address, uri }),
      () => isCurrent && fail(),
    );
    return () => {
      isCurrent = false;
    };
  }, [address, name, fail]);

  if (opened?.address !== address) return null;
  return (
    <Image
      source={opened.uri}
      accessibilityLabel={label}
      accessible={label !== undefined}
      contentFit={fit}
      autoplay={false}
      cachePolicy="none"
      transition={fadeMs}
      onDisplay={onDrawn}
      onError={onFailed}
      style={StyleSheet.absoluteFill}
    />
  );
}
