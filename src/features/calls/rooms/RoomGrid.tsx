import { memo } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';

import { onCall } from '../kit/callColors';
import { NameTag } from './NameTag';
import { PersonPicture } from './PersonPicture';
import { SELF, useRoomPerson } from './useRoomPerson';

const Tile = memo(function Tile({ person: key }: { person: string }) {
  const person = useRoomPerson(key);
  return (
    <View style={styles.tile}>
      <PersonPicture person={person} size="tile" />
      <View style={styles.tag}>
        <NameTag person={person} />
      </View>
    </View>
  );
});

/** Everybody at the same size, and upright as most cameras are. */
export function RoomGrid({ others }: { others: string[] }) {
  const { width, height } = useWindowDimensions();
  const isWide = width > height;
  return (
    <View style={[styles.grid, !isWide && styles.wrapped]}>
      {[SELF, ...others].map((key) => (
        <View key={key} style={isWide ? styles.beside : styles.quarter}>
          <Tile person={key} />
        </View>
      ))}
    </View>
  );
}

const GAP = 8;

const styles = StyleSheet.create({
  grid: {
    flex: 1,
    flexDirection: 'row',
    padding: GAP / 2,
  },
  wrapped: { flexWrap: 'wrap', justifyContent: 'center' },
  quarter: { width: '50%', height: '50%', padding: GAP / 2 },
  beside: { flex: 1, padding: GAP / 2 },
  tile: {
    flex: 1,
    overflow: 'hidden',
    borderRadius: 18,
    borderWidth: 1,
    borderColor: onCall.edge,
    backgroundColor: '#111827',
  },
  tag: { position: 'absolute', start: 10, bottom: 10, maxWidth: '85%' },
});
