import { Screen } from '../../../components/Screen';
import { Waiting } from '../../../components/Waiting';

export function StarredMessagesScreen() {
  return (
    <Screen>
      <Waiting />
    </Screen>
  );
}
