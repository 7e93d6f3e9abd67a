import { StyleSheet } from 'react-native';
import Animated from 'react-native-reanimated';

import { TurnedPicture } from './TurnedPicture';
import type { Photo } from './usePhoto';

export const upright = {
  ...StyleSheet.absoluteFill,
  pointerEvents: 'box-none',
  transform: [{ rotate: '0deg' }, { scale: 1 }],
  transitionProperty: 'transform',
  transitionDuration: 0,
} as const;

type Props = {
  photo: Photo;
  /** Where it is seen otherwise than it lies. */
  placed?: React.ComponentProps<typeof Animated.View>['style'];
};

/** The photo, and above it the one that is to take its place. */
export function WorkedOnPicture({ photo, placed = upright }: Props) {
  const { area, coming } = photo;
  return (
    <>
      <Animated.View key={photo.uri} style={placed}>
        <TurnedPicture
          uri={photo.uri}
          quarterTurns={photo.quarterTurns}
          size={photo.size}
          area={area}
          fades
          onLoad={photo.setSize}
        />
      </Animated.View>
      {coming && (
        <Animated.View key={coming.uri} style={upright}>
          <TurnedPicture
            {...coming}
            quarterTurns={photo.turnsAhead}
            area={area}
          />
        </Animated.View>
      )}
    </>
  );
}
