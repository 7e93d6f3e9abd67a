import type { IconName } from '../theme/iconName';
import { TabCanopy, TabSheet, useCanopy } from './Canopy';
import { Screen } from './Screen';
import { StateView } from './StateView';

type Props = {
  title: string;
  icon: IconName;
  /** What will be here, and how it gets here. */
  empty: string;
  message?: string;
};

/** A main screen that has nothing to show yet. */
export function EmptyTab({ title, icon, empty, message }: Props) {
  const canopy = useCanopy();
  return (
    <Screen topInset={!canopy}>
      <TabCanopy title={title} />
      <TabSheet>
        <StateView icon={icon} title={empty} message={message} />
      </TabSheet>
    </Screen>
  );
}
