import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { PhotoButton } from '../../components/PhotoButton';
import {
  type PhotoSource,
  PhotoSourceSheet,
} from '../../components/PhotoSourceSheet';
import { Pressable } from '../../components/Pressable';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing } from '../../theme/tokens';
import { useOwnPhoto } from './useOwnPhoto';

type Props = {
  size: number;
  /** Whose initials stand in for a photo. */
  name: string;
  addLabel: string;
  changeLabel: string;
  onFailure: (source: PhotoSource) => void;
};

/** The own profile picture as a button that changes it. */
export function OwnPhoto({ size, name, onFailure, ...props }: Props) {
  const theme = useTheme();
  const { photo, isBusy, change } = useOwnPhoto(onFailure);
  const [isChoosing, setIsChoosing] = useState(false);
  const label = photo ? props.changeLabel : props.addLabel;
  const choose = () => setIsChoosing(true);

  return (
    <View style={styles.column}>
      <PhotoButton
        testID="own-photo"
        size={size}
        name={name}
        photo={photo}
        label={label}
        isBusy={isBusy}
        onPress={choose}
      />
      {/* The same again in words, for eyes only. */}
      <Pressable aria-hidden tabIndex={-1} onPress={choose} reach={8}>
        <Text style={[styles.label, { color: theme.brand }]}>{label}</Text>
      </Pressable>
      <PhotoSourceSheet
        visible={isChoosing}
        canRemove={photo !== null}
        onClose={() => setIsChoosing(false)}
        onChoose={(source) => void change(source)}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  column: { alignItems: 'center', gap: spacing.sm },
  label: { fontSize: 14, fontWeight: '600' },
});
