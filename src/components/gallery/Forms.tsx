import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useTheme } from '../../theme/ThemeProvider';
import { spacing } from '../../theme/tokens';
import { Card } from '../Card';
import { FormField } from '../FormField';
import { IconButton } from '../IconButton';
import { NavigationRow } from '../NavigationRow';
import { SearchInput } from '../SearchInput';
import { SelectRow } from '../SelectRow';
import { ToggleRow } from '../ToggleRow';

export function Fields() {
  const [hidden, setHidden] = useState(true);
  return (
    <View style={styles.fields}>
      <FormField
        label="Name"
        icon="person-outline"
        placeholder="How others see you"
      />
      <FormField
        label="Username"
        icon="at-outline"
        defaultValue="amal.k"
        helper="3 to 27 letters, digits, periods and underscores"
      />
      <FormField
        label="Username"
        icon="at-outline"
        defaultValue="amal"
        error="This name is taken"
      />
      <FormField
        label="Password"
        icon="lock-closed-outline"
        defaultValue="correct horse"
        secureTextEntry={hidden}
        right={
          <IconButton
            icon={hidden ? 'eye-outline' : 'eye-off-outline'}
            label="Show password"
            onPress={() => setHidden(!hidden)}
          />
        }
      />
      <SearchInput placeholder="Search people" />
      <SearchInput placeholder="Search people" defaultValue="Amal" loading />
    </View>
  );
}

export function Rows() {
  const theme = useTheme();
  const [on, setOn] = useState(true);
  const [size, setSize] = useState('medium');
  return (
    <View style={styles.fields}>
      <Card>
        <NavigationRow
          divider
          icon="lock-closed-outline"
          label="Privacy"
          description="Last seen, profile photo, blocked people and who may call"
          onPress={() => {}}
        />
        <NavigationRow
          divider
          icon="notifications-outline"
          label="Notifications"
          color={theme.warning}
          onPress={() => {}}
        />
        <NavigationRow
          icon="log-out-outline"
          label="Sign out"
          color={theme.danger}
          onPress={() => {}}
        />
      </Card>
      <Card>
        <ToggleRow
          label="Read receipts"
          description="When off, you don't see whether others have read your messages either."
          value={on}
          onValueChange={setOn}
        />
        <ToggleRow
          label="Sounds"
          value={!on}
          onValueChange={() => setOn(!on)}
        />
        <ToggleRow label="Locked" disabled value onValueChange={setOn} />
        <SelectRow
          label="Text size"
          value={size}
          options={[
            { value: 'small', label: 'Small' },
            { value: 'medium', label: 'Medium' },
            { value: 'large', label: 'Large' },
            { value: 'xlarge', label: 'Extra large' },
          ]}
          onSelect={setSize}
        />
      </Card>
    </View>
  );
}

const styles = StyleSheet.create({ fields: { gap: spacing.lg } });
