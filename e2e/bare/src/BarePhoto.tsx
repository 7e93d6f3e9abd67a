import { useEffect, useState } from 'react';
import { Pressable, Text, View } from 'react-native';

import { files } from '../../../src/platform/files.web';

const PHOTO = `${files.documentsFolder}wendral-media/photo-0.jpg`;

/** A tap shows a photo that was read already, and a key hides it. */
export function BarePhoto() {
  const [address, setAddress] = useState<string>();
  const [isOpen, setOpen] = useState(false);
  useEffect(() => void files.viewAddressAsync(PHOTO).then(setAddress), []);
  useEffect(() => addEventListener('keydown', () => setOpen(false)), []);
  if (!address) return null;
  return (
    <View>
      <Pressable testID="bare-button" onPress={() => setOpen(true)}>
        <Text>Open</Text>
      </Pressable>
      {isOpen && (
        <View role="img">
          <img src={address} alt="" style={{ width: '100%' }} />
        </View>
      )}
    </View>
  );
}
