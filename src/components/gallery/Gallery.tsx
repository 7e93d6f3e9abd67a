import { useState, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { getLanguage, setLanguage } from '../../i18n';
import { restartRuntime } from '../../platform/restart';
import { useAppearanceStore } from '../../theme/appearanceStore';
import { ACCENT_OPTIONS } from '../../theme/themes';
import { spacing } from '../../theme/tokens';
import { Card } from '../Card';
import { Screen } from '../Screen';
import { SectionHeader } from '../SectionHeader';
import { SelectRow } from '../SelectRow';
import { Buttons, SmallControls } from './Controls';
import { Fields, Rows } from './Forms';
import { Brand, Headers, People, States } from './Pictures';
import { Overlays } from './Overlays';

const pages: {
  value: string;
  label: string;
  sections: [string, ReactNode][];
}[] = [
  {
    value: 'controls',
    label: 'Controls',
    sections: [
      ['Buttons', <Buttons key="buttons" />],
      ['Small controls', <SmallControls key="small" />],
    ],
  },
  {
    value: 'forms',
    label: 'Forms',
    sections: [
      ['Fields', <Fields key="fields" />],
      ['Rows', <Rows key="rows" />],
    ],
  },
  {
    value: 'overlays',
    label: 'Overlays',
    sections: [['Sheets, dialogs, toasts', <Overlays key="overlays" />]],
  },
  {
    value: 'pictures',
    label: 'Pictures',
    sections: [
      ['Brand', <Brand key="brand" />],
      ['People', <People key="people" />],
      ['Headers', <Headers key="headers" />],
      ['States', <States key="states" />],
    ],
  },
];

const languages = [
  { value: 'en', label: 'English' },
  { value: 'ar', label: 'العربية' },
] as const;

/** Every shared control in every state, for whoever builds with them. */
export function Gallery({ page: first = 'controls' }: { page?: string }) {
  const [page, setPage] = useState(first);
  const { appearance, setAppearance, accentKey, setAccentKey } =
    useAppearanceStore();
  return (
    <Screen
      showBack
      title="Controls"
      scrollable
      horizontalPadding
      contentContainerStyle={styles.content}
    >
      <Card>
        <SelectRow
          label="Page"
          value={page}
          options={pages}
          onSelect={setPage}
        />
        <SelectRow
          label="Theme"
          value={appearance}
          options={[
            { value: 'light', label: 'Light' },
            { value: 'dark', label: 'Dark' },
            { value: 'system', label: 'System' },
          ]}
          onSelect={setAppearance}
        />
        <SelectRow
          label="Accent"
          value={accentKey}
          options={ACCENT_OPTIONS.map(({ key, label }) => ({
            value: key,
            label,
          }))}
          onSelect={setAccentKey}
        />
        <SelectRow
          label="Language"
          value={getLanguage()}
          options={languages}
          onSelect={(language) =>
            void setLanguage(language).then(restartRuntime)
          }
        />
      </Card>
      {pages
        .find(({ value }) => value === page)
        ?.sections.map(([title, section]) => (
          <View key={title}>
            <SectionHeader title={title} />
            {section}
          </View>
        ))}
    </Screen>
  );
}

const styles = StyleSheet.create({
  content: { gap: spacing.md, paddingTop: spacing.sm },
});
