import { memo, useRef, useState } from 'react';
import {
  ActivityIndicator,
  StyleSheet,
  Text,
  TextInput,
  View,
} from 'react-native';

import { Icon } from '../../../components/Icon';
import { noOutline } from '../../../components/noOutline';
import { Pressable } from '../../../components/Pressable';
import { useBusy } from '../../../components/useBusy';
import { useStableCallback } from '../../../components/useStableCallback';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { digest } from '../../../platform/digest';
import { haptics } from '../../../platform/haptics';
import { showFailure } from '../../../store/dialogs';
import { spacing } from '../../../theme/tokens';
import {
  type ChecklistContent,
  LONGEST_ENTRY,
} from '../../productivity/itemContents';
import {
  addChecklistItem,
  type Checklist,
  type ChecklistItem,
  getChecklist,
  setChecklistItem,
} from '../../productivity/productivityService';
import { useSight } from '../bubbles/inSight';
import { PartsInSight } from '../bubbles/PartsInSight';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import { shownPreview } from '../text/shownText';
import { CardBody } from './CardBody';
import { CardText } from './CardText';
import { useLiveItem } from './useLiveItem';

type Props = {
  message: Message;
  checklist: ChecklistContent;
  isOwnMessage: boolean;
  colors: BubbleColors;
  onLongPress: () => void;
};

const EVERY_MS = 8_000;
const everyMs = () => EVERY_MS;

/** Longer lists would keep their chat shut. */
const MOST_ITEMS = 30;
const ITEM_HEIGHT = 44;

const withItem = (list: Checklist, itemId: string, done: boolean) => ({
  ...list,
  items: list.items.map((item) =>
    item.id === itemId ? { ...item, done } : item,
  ),
});

/** The last tick of each item: the next one of the same must not overtake it. */
const ticks = new Map<string, Promise<unknown>>();

async function tick(itemId: string, done: boolean): Promise<Checklist> {
  const former = ticks.get(itemId);
  const own = (async () => {
    await former?.catch(() => undefined);
    return setChecklistItem(itemId, done);
  })();
  ticks.set(itemId, own);
  try {
    return await own;
  } finally {
    if (ticks.get(itemId) === own) ticks.delete(itemId);
  }
}

/** A list that everybody in the chat ticks off and adds to. */
export function ChecklistCard({
  message,
  checklist,
  colors,
  onLongPress,
}: Props) {
  const { checklistId } = checklist;
  const { ref, isInSight } = useSight(message);
  const { item: list, act } = useLiveItem({
    kind: 'checklist',
    id: checklistId,
    keptWith: message,
    isInSight,
    read: getChecklist,
    everyMs,
  });

  const toggle = useStableCallback(({ id, done }: ChecklistItem) => {
    haptics.selection();
    act(
      () => tick(id, !done),
      (shown) => withItem(shown, id, !done),
    ).catch((error: unknown) => showFailure(t('cards', 'updateFailed'), error));
  });
  const longPress = useStableCallback(onLongPress);
  const draw = (item: ChecklistItem) => (
    <Item
      key={item.id}
      item={item}
      text={colors.text}
      quiet={colors.quiet}
      accent={colors.accent}
      onPress={toggle}
      onLongPress={longPress}
    />
  );

  return (
    <CardBody
      ref={ref}
      icon="checkbox"
      title={list?.title || checklist.title || t('preview', 'checklist')}
      aside={
        list && (
          <Text style={[styles.count, { color: colors.quiet }]}>
            {list.items.filter(({ done }) => done).length}/{list.items.length}
          </Text>
        )
      }
      colors={colors}
    >
      {list ? (
        <>
          <View>
            {list.items.length <= MOST_ITEMS ? (
              list.items.map(draw)
            ) : (
              <PartsInSight
                count={list.items.length}
                guessHeight={() => ITEM_HEIGHT}
                draw={(place) => list.items[place] && draw(list.items[place])}
              />
            )}
          </View>
          <NewItem
            colors={colors}
            onAdd={(itemId, label) =>
              act(() => addChecklistItem(list.id, itemId, label))
            }
          />
        </>
      ) : (
        <ActivityIndicator
          size="small"
          color={colors.accent}
          style={styles.waiting}
        />
      )}
    </CardBody>
  );
}

type ItemProps = {
  item: ChecklistItem;
  text: string;
  quiet: string;
  accent: string;
  onPress: (item: ChecklistItem) => void;
  onLongPress: () => void;
};

/** Lists may be long: only what changes is drawn anew. */
const Item = memo(function Item({
  item,
  text,
  quiet,
  accent,
  onPress,
  onLongPress,
}: ItemProps) {
  const { label, done } = item;
  return (
    <Pressable
      role="checkbox"
      aria-checked={done}
      aria-label={label}
      onPress={() => onPress(item)}
      onLongPress={onLongPress}
      style={({ pressed }) => [styles.item, pressed && styles.pressed]}
    >
      <Icon
        name={done ? 'checkmark-circle' : 'ellipse-outline'}
        size={22}
        color={done ? accent : quiet}
      />
      <CardText
        style={[
          styles.label,
          { color: done ? quiet : text },
          done && styles.done,
        ]}
      >
        {shownPreview(label)}
      </CardText>
    </Pressable>
  );
});

type NewItemProps = {
  colors: BubbleColors;
  onAdd: (itemId: string, label: string) => Promise<void>;
};

function NewItem({ colors, onAdd }: NewItemProps) {
  const [label, setLabel] = useState('');
  const [isBusy, run] = useBusy();
  // Without an answer nobody knows whether it was added: tried again, it is the same.
  const tried = useRef({ label: '', id: '' });
  const isBlank = label.trim() === '';

  const add = () =>
    run(async () => {
      const wanted = label.trim();
      if (wanted === '') return;
      if (tried.current.label !== wanted)
        tried.current = { label: wanted, id: digest.randomUUID() };
      try {
        await onAdd(tried.current.id, wanted);
        tried.current = { label: '', id: '' };
        // The next one may follow already: a field that is shut would lose the keyboard.
        setLabel((typed) =>
          typed.startsWith(label) ? typed.slice(label.length) : typed,
        );
      } catch (error) {
        showFailure(t('cards', 'addFailed'), error);
      }
    });

  return (
    <View style={[styles.field, { backgroundColor: colors.inset }]}>
      <TextInput
        aria-label={t('createItem', 'addItem')}
        placeholder={t('createItem', 'addItem')}
        placeholderTextColor={colors.quiet}
        underlineColorAndroid="transparent"
        cursorColor={colors.accent}
        value={label}
        maxLength={LONGEST_ENTRY}
        submitBehavior="submit"
        // The same for browsers: the next one follows.
        blurOnSubmit={false}
        returnKeyType="done"
        onChangeText={setLabel}
        onSubmitEditing={add}
        style={[styles.input, { color: colors.text }]}
      />
      <Pressable
        aria-label={t('createItem', 'addItem')}
        disabled={isBlank || isBusy}
        reach={5}
        onPress={add}
        style={[styles.add, isBlank && styles.faded]}
      >
        <Icon name="add-circle" size={26} color={colors.accent} />
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  count: {
    fontSize: 13,
    lineHeight: 22,
    fontWeight: '700',
    fontVariant: ['tabular-nums'],
  },
  waiting: { alignSelf: 'flex-start', height: ITEM_HEIGHT },
  item: {
    minHeight: ITEM_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm + 2,
    paddingVertical: 6,
    paddingHorizontal: 4,
    borderRadius: 12,
  },
  pressed: { opacity: 0.75 },
  label: { flexShrink: 1, minWidth: 0, fontSize: 15, lineHeight: 20 },
  done: { textDecorationLine: 'line-through' },
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingEnd: 6,
    borderRadius: 12,
  },
  input: {
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    paddingVertical: 0,
    paddingHorizontal: spacing.md,
    fontSize: 15,
    ...noOutline,
  },
  add: { padding: 4 },
  faded: { opacity: 0.45 },
});
