import { StyleSheet, View } from 'react-native';

import { Button } from '../../components/Button';
import { FormField } from '../../components/FormField';
import { IconButton } from '../../components/IconButton';
import { useTranslation } from '../../i18n';
import type { IconName } from '../../theme/iconName';
import { spacing } from '../../theme/tokens';
import { LONGEST_ENTRY } from './itemContents';
import type { Entries } from './useEntries';

type Props = { list: Entries; icon: IconName; addLabel: string };

export function EntryFields({ list, icon, addLabel }: Props) {
  const { t } = useTranslation();
  return (
    <View style={styles.fields}>
      {list.entries.map(({ key, text }, place) => {
        const index = place + 1;
        return (
          <FormField
            key={key}
            ref={(field) => list.hold(key, field)}
            label={t('createItem', 'optionN', { index })}
            caption={
              place === 0 ? t('createItem', 'options').toUpperCase() : null
            }
            icon={icon}
            placeholder={t('createItem', 'optionN', { index })}
            value={text}
            onChangeText={(typed) => list.write(key, typed)}
            maxLength={LONGEST_ENTRY}
            autoFocus={list.isAdded(key)}
            returnKeyType="next"
            submitBehavior="submit"
            onSubmitEditing={() => list.goOn(place)}
            right={
              list.canRemove && (
                <IconButton
                  icon="close"
                  label={t('createItem', 'removeOptionN', { index })}
                  onPress={() => list.remove(key)}
                />
              )
            }
          />
        );
      })}
      {list.canAdd && (
        <Button
          label={addLabel}
          icon="add"
          size="sm"
          variant="outline"
          onPress={list.add}
          style={styles.add}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  fields: { gap: spacing.sm },
  add: { alignSelf: 'flex-start' },
});
