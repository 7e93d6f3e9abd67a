import { Screen } from '../../components/Screen';
import { Waiting } from '../../components/Waiting';

export function AboutScreen() {
  return (
    <Screen>
      <Waiting />
    </Screen>
  );
}
