import type { ReactElement } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';

import { Button } from '../../components/Button';
import { Card } from '../../components/Card';
import { SectionHeader } from '../../components/SectionHeader';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing } from '../../theme/tokens';
import { Line } from './DashboardCard';
import type { Loaded } from './useLoaded';

type Props<Item> = {
  title: string;
  /** What would stand in the list, for the sentence that it couldn't be loaded. */
  what: string;
  empty: string;
  list: Loaded<Item[]>;
  draw: (item: Item) => ReactElement;
};

/** A heading that counts, and a card for each thing that waits below it. */
export function DashboardList<Item extends { id: string }>({
  title,
  what,
  empty,
  list: { data, failure, load },
  draw,
}: Props<Item>) {
  return (
    <View style={styles.section}>
      <SectionHeader title={data ? `${title} (${data.length})` : title} />
      {failure !== undefined && <NotLoaded what={what} retry={load} />}
      {failure === undefined && !data && <StillLoading />}
      {failure === undefined && data?.length === 0 && <Nothing text={empty} />}
      {data && data.length > 0 && (
        <FlatList
          data={data}
          keyExtractor={({ id }) => id}
          renderItem={({ item }) => draw(item)}
          ItemSeparatorComponent={Gap}
          initialNumToRender={5}
        />
      )}
    </View>
  );
}

const Gap = () => <View style={styles.gap} />;

export function StillLoading() {
  const theme = useTheme();
  return <ActivityIndicator color={theme.brand} style={styles.waiting} />;
}

export const Nothing = ({ text }: { text: string }) => (
  <Card style={styles.note}>
    <Line>{text}</Line>
  </Card>
);

export function NotLoaded(props: { what: string; retry: () => Promise<void> }) {
  return (
    <Card style={styles.note}>
      <Line tone="plain">{`The ${props.what} could not be loaded.`}</Line>
      <Button
        size="sm"
        variant="outline"
        label="Try again"
        onPress={() => void props.retry()}
      />
    </Card>
  );
}

const styles = StyleSheet.create({
  section: { gap: spacing.sm },
  gap: { height: spacing.md },
  waiting: { padding: spacing.lg },
  note: { padding: spacing.lg, gap: spacing.md, alignItems: 'flex-start' },
});
