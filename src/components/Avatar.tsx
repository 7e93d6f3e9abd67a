import { memo } from 'react';
import {
  StyleSheet,
  Text,
  View,
  type StyleProp,
  type ViewStyle,
} from 'react-native';

import { getAvatarGradient } from '../theme/avatarColors';
import { useTheme } from '../theme/ThemeProvider';
import { nameStyle, radius, withoutAccentRoom } from '../theme/tokens';
import { initialsOf } from '../utils/initials';
import { AvatarGround } from './AvatarGround';
import { FacePicture } from './FacePicture';
import { useFace } from './useFace';

// Two of them at the size of letters would not fit into the circle.
const sizeOfInitials = (initials: string) =>
  /\p{Extended_Pictographic}/u.test(initials) ? 0.28 : 0.38;

type Props = {
  name?: string | null;
  /** As stored: a place in the pictures' bucket, a web address, a local file. */
  url?: string | null;
  size?: number;
  /** Off for a square with soft corners. */
  rounded?: boolean;
  isOnline?: boolean;
  style?: StyleProp<ViewStyle>;
};

/**
 * A person or a group: the initials on colours of their own, and over them the
 * picture as soon as there is one.
 */
export const Avatar = memo(function Avatar({
  name,
  url,
  size = 48,
  rounded = true,
  isOnline = false,
  style,
}: Props) {
  const theme = useTheme();
  const face = useFace(url);
  const initials = initialsOf(name);
  const dot = Math.max(10, Math.round(0.26 * size));
  return (
    <View aria-hidden style={[{ width: size, height: size }, style]}>
      <View
        style={[
          styles.picture,
          { borderRadius: rounded ? size / 2 : radius.md },
        ]}
      >
        <AvatarGround colors={getAvatarGradient(name ?? '')}>
          <Text
            allowFontScaling={false}
            numberOfLines={1}
            style={[
              styles.initials,
              nameStyle(initials, 'bold', 0.2),
              { fontSize: Math.round(sizeOfInitials(initials) * size) },
            ]}
          >
            {initials}
          </Text>
        </AvatarGround>
        {face && <FacePicture {...face} />}
      </View>
      {isOnline && (
        <View
          style={[
            styles.dot,
            {
              width: dot,
              height: dot,
              borderRadius: dot / 2,
              borderWidth: Math.max(2, Math.round(0.05 * size)),
              borderColor: theme.surface,
              backgroundColor: theme.online,
            },
          ]}
        />
      )}
    </View>
  );
});

const styles = StyleSheet.create({
  picture: { flex: 1, overflow: 'hidden' },
  initials: { color: '#FFFFFF', ...withoutAccentRoom },
  dot: { position: 'absolute', end: 0, bottom: 0 },
});
