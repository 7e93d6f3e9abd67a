import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { Avatar } from './Avatar';
import { AvatarStage } from './AvatarStage';
import { Icon } from './Icon';
import { Pressable } from './Pressable';

type Props = {
  size: number;
  /** Whose initials stand in for a photo. */
  name: string;
  photo: string | null;
  /** For screen readers: what a press does, or what this is. */
  label: string;
  isBusy: boolean;
  /** Without it the picture is only looked at. */
  onPress?: () => void;
  testID?: string;
};

/** The picture of a person or group, as a button for whoever may change it. */
export function PhotoButton({ size, name, photo, label, ...props }: Props) {
  const theme = useTheme();
  const { isBusy, onPress, testID } = props;
  return (
    <Pressable
      testID={testID}
      role={onPress ? 'button' : 'img'}
      aria-label={label}
      aria-busy={isBusy}
      disabled={isBusy || !onPress}
      onPress={onPress}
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
      {onPress && (
        <View
          style={[
            styles.badge,
            { backgroundColor: theme.brand, borderColor: theme.surface },
          ]}
        >
          <Icon name="camera" size={17} color={theme.textInverse} />
        </View>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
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
});
