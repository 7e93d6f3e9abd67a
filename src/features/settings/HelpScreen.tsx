import { Screen } from '../../components/Screen';
import { Waiting } from '../../components/Waiting';

export function HelpScreen() {
  return (
    <Screen>
      <Waiting />
    </Screen>
  );
}
