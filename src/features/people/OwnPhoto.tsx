import { useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';

import { Avatar } from '../../components/Avatar';
import { AvatarStage } from '../../components/AvatarStage';
import { Icon } from '../../components/Icon';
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
  /** Of the label, where it stands on a colour of its own. */
  labelColor?: string;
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
      <Pressable
        testID="own-photo"
        aria-label={label}
        aria-busy={isBusy}
        disabled={isBusy}
        onPress={choose}
      >
        <AvatarStage size={size}>
          {photo || name ? (
            <Avatar name={name || '?'} url={photo} size={size} />
          ) : (
            <View
              style={[styles.nobody, { backgroundColor: theme.surfaceRaised }]}
            >
              <Icon name="person" size={48} color={theme.textTertiary} />
            </View>
          )}
          {isBusy && (
            <View style={[StyleSheet.absoluteFill, styles.busy]}>
              <ActivityIndicator color="#FFFFFF" />
            </View>
          )}
        </AvatarStage>
        <View
          style={[
            styles.badge,
            { backgroundColor: theme.brand, borderColor: theme.surface },
          ]}
        >
          <Icon name="camera" size={17} color={theme.textInverse} />
        </View>
      </Pressable>
      {/* The same again in words, for eyes only. */}
      <Pressable aria-hidden tabIndex={-1} onPress={choose} reach={8}>
        <Text
          style={[styles.label, { color: props.labelColor ?? theme.brand }]}
        >
          {label}
        </Text>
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
  nobody: {
    flex: 1,
    alignSelf: 'stretch',
    borderRadius: 999,
    alignItems: 'center',
    justifyContent: 'center',
  },
  busy: {
    borderRadius: 999,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.45)',
  },
  badge: {
    position: 'absolute',
    end: 0,
    bottom: 0,
    width: 36,
    height: 36,
    borderRadius: 18,
    borderWidth: 3,
    alignItems: 'center',
    justifyContent: 'center',
  },
  label: { fontSize: 14, fontWeight: '600' },
});
