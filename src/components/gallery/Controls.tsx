import { StyleSheet, View } from 'react-native';
import { useState, type ReactNode } from 'react';

import { useTheme } from '../../theme/ThemeProvider';
import { spacing } from '../../theme/tokens';
import { ActionTile } from '../ActionTile';
import { AppSwitch } from '../AppSwitch';
import { Badge } from '../Badge';
import { Button } from '../Button';
import { Card } from '../Card';
import { Chip } from '../Chip';
import { IconButton } from '../IconButton';

export const Wrap = ({ children }: { children: ReactNode }) => (
  <View style={styles.wrap}>{children}</View>
);

export function Buttons() {
  return (
    <Card style={styles.card}>
      {(['primary', 'gradient', 'outline', 'danger', 'ghost'] as const).map(
        (variant) => (
          <Wrap key={variant}>
            <Button label="Continue" variant={variant} />
            <Button label="Loading" variant={variant} isLoading />
            <Button label="Disabled" variant={variant} disabled />
          </Wrap>
        ),
      )}
      <Wrap>
        <Button label="Small" size="sm" />
        <Button label="Medium" />
        <Button label="Large" size="lg" />
      </Wrap>
      <Button label="Continue" size="lg" trailingArrow />
      <Button label="Continue" size="lg" trailingArrow disabled />
      <Button
        label="A label that is far too long for one line of a small phone"
        size="lg"
        variant="gradient"
        trailingArrow
      />
    </Card>
  );
}

export function SmallControls() {
  const theme = useTheme();
  const [chosen, setChosen] = useState('All');
  const [on, setOn] = useState(true);
  return (
    <Card style={styles.card}>
      <Wrap>
        <IconButton icon="search" label="Search" />
        <IconButton icon="trash-outline" label="Delete" destructive />
        <IconButton icon="create-outline" label="Edit" variant="raised" />
        <IconButton icon="add" label="Add" variant="primary" />
        <IconButton icon="call" label="Call" tint={theme.brand} />
        <IconButton icon="mic" label="Record" variant="primary" disabled />
      </Wrap>
      <Wrap>
        {['All', 'Unread', 'Groups'].map((label) => (
          <Chip
            key={label}
            label={label}
            active={label === chosen}
            onPress={() => setChosen(label)}
          />
        ))}
        <Chip icon="star" label="Starred" active={false} onPress={() => {}} />
      </Wrap>
      <Wrap>
        <Badge value={3} />
        <Badge value={42} />
        <Badge value={100} />
        <Badge label="new" />
        <AppSwitch value={on} onValueChange={setOn} aria-label="Switch" />
        <AppSwitch value={!on} onValueChange={setOn} aria-label="Opposite" />
        <AppSwitch value disabled onValueChange={setOn} aria-label="Locked" />
      </Wrap>
      <Wrap>
        <ActionTile icon="chatbubble" label="Message" color={theme.brand} />
        <ActionTile icon="call" label="Voice" color={theme.success} />
        <ActionTile icon="videocam" label="Video call" color={theme.accent} />
        <ActionTile icon="ban" label="Block" color={theme.danger} disabled />
      </Wrap>
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { padding: spacing.lg, gap: spacing.lg },
  wrap: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: spacing.md,
  },
});
