import { memo, type ReactElement, useCallback, useState } from 'react';
import {
  FlatList,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from 'react-native';
import { useShallow } from 'zustand/react/shallow';

import { refusalOf } from '../../../calls/callNotices';
import { inviteToRoom } from '../../../calls/rooms/roomService';
import { MAX_ROOM_SIZE, useRoomStore } from '../../../calls/rooms/roomStore';
import { Sheet } from '../../../components/Sheet';
import { SheetRow } from '../../../components/SheetRow';
import { SheetTitle } from '../../../components/SheetTitle';
import { StateView } from '../../../components/StateView';
import { useStableCallback } from '../../../components/useStableCallback';
import { Waiting } from '../../../components/Waiting';
import { useTranslation } from '../../../i18n';
import { ServerError } from '../../../services/serverAnswer';
import { signedInUserId } from '../../../services/signedInUser';
import { showToast } from '../../../store/toasts';
import { useTheme } from '../../../theme/ThemeProvider';
import { layout, spacing, typography } from '../../../theme/tokens';
import { type Contact, contactLabel } from '../../people/contactsService';
import { PersonRow } from '../../people/PersonRow';
import { useContactList } from '../../people/useContactList';
import { useHiddenByPhoneLock } from '../callScreens';
import { shareRoomLink } from './shareRoomLink';

type Props = { visible: boolean; onClose: () => void; roomId: string };

/** Rings for more people, or hands them the link. */
export function AddToCallSheet({ visible, onClose, roomId }: Props) {
  const { t } = useTranslation();
  const { rung, ring } = useRinging(roomId);
  // Ringing a locked phone must not be enough to read whom its owner knows.
  useHiddenByPhoneLock(visible);
  return (
    <Sheet
      visible={visible}
      label={t('room', 'addToCall')}
      onClose={onClose}
      scrollable={false}
      header={<Header />}
    >
      <People
        rung={rung}
        onRing={ring}
        before={
          <SheetRow
            disc
            icon="link"
            label={t('room', 'shareCallLink')}
            hint={t('room', 'anyoneWithLink')}
            onPress={() => void shareRoomLink(roomId)}
          />
        }
      />
    </Sheet>
  );
}

/** For whom this phone has rung, as long as the call's screen is there. */
function useRinging(roomId: string) {
  const { t } = useTranslation();
  const [rung, setRung] = useState<readonly string[]>([]);
  const ring = useStableCallback(async (contact: Contact) => {
    const name = contactLabel(contact);
    setRung((before) => [...before, contact.id]);
    try {
      await inviteToRoom(roomId, { people: [contact.id] });
      showToast(t('room', 'ringingName', { name }), 'success');
    } catch (error) {
      setRung((before) => before.filter((id) => id !== contact.id));
      const isKnown = error instanceof ServerError;
      showToast(
        isKnown ? refusalOf(error, name) : t('callNotice', 'notStarted'),
        'error',
      );
    }
  });
  return { rung, ring };
}

const useRoomSize = () => useRoomStore((room) => room.participants.length + 1);

function Header() {
  const theme = useTheme();
  const { t } = useTranslation();
  const size = useRoomSize();
  return (
    <View style={styles.header}>
      <SheetTitle>{t('room', 'addToCall')}</SheetTitle>
      <Text style={[styles.count, { color: theme.textSecondary }]}>
        {size}/{MAX_ROOM_SIZE}
      </Text>
    </View>
  );
}

type PeopleProps = {
  rung: readonly string[];
  onRing: (contact: Contact) => void;
  before: ReactElement;
};

function People({ rung, onRing, before }: PeopleProps) {
  const { t } = useTranslation();
  const { height } = useWindowDimensions();
  const { contacts, isLoading } = useContactList();
  const present = useRoomStore(
    useShallow((room) => room.participants.map(({ userId }) => userId)),
  );
  const isFull = useRoomSize() >= MAX_ROOM_SIZE;

  const renderItem = useCallback(
    ({ item }: { item: Contact }) => {
      const isRung = rung.includes(item.id);
      return (
        <ContactRow
          contact={item}
          state={
            present.includes(item.id) ? 'inCall' : isRung ? 'ringing' : 'absent'
          }
          isFull={isFull}
          onRing={onRing}
        />
      );
    },
    [rung, present, isFull, onRing],
  );
  return (
    <FlatList
      data={contacts.filter(({ id }) => id !== signedInUserId())}
      keyExtractor={({ id }) => id}
      renderItem={renderItem}
      style={{ height: 0.62 * height }}
      ListHeaderComponent={before}
      ListHeaderComponentStyle={styles.before}
      contentContainerStyle={styles.list}
      ListEmptyComponent={
        isLoading ? (
          <Waiting />
        ) : (
          <StateView
            icon="people-outline"
            title={t('room', 'noContactsShare')}
          />
        )
      }
    />
  );
}

const ContactRow = memo(function ContactRow(props: {
  contact: Contact;
  state: 'inCall' | 'ringing' | 'absent';
  isFull: boolean;
  onRing: (contact: Contact) => void;
}) {
  const theme = useTheme();
  const { t } = useTranslation();
  const { contact, state, isFull, onRing } = props;
  const name = contactLabel(contact);
  const canRing = state === 'absent' && !isFull;
  const words = {
    inCall: t('room', 'inCall'),
    ringing: t('call', 'ringing'),
    absent: t('groupInfo', 'add'),
  };
  return (
    <PersonRow
      testID={`room-add-${contact.username}`}
      name={name}
      avatarUrl={contact.avatarUrl}
      avatarSize={44}
      line={contact.username && `@${contact.username}`}
      label={t('room', 'addNameToCall', { name })}
      onPress={canRing ? () => onRing(contact) : undefined}
      right={
        <Text
          style={[
            styles.word,
            { color: canRing ? theme.brand : theme.textSecondary },
          ]}
        >
          {words[state]}
        </Text>
      }
    />
  );
});

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingEnd: spacing.xl,
  },
  count: { fontSize: typography.sizeSm, fontVariant: ['tabular-nums'] },
  // In one line with the people.
  before: { marginHorizontal: layout.screenGutter - spacing.xl },
  list: { flexGrow: 1, paddingBottom: spacing.sm },
  word: { fontSize: typography.sizeSm, fontWeight: '600' },
});
