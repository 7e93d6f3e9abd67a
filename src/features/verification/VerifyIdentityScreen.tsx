import { Screen } from '../../components/Screen';
import { Waiting } from '../../components/Waiting';

export function VerifyIdentityScreen() {
  return (
    <Screen>
      <Waiting />
    </Screen>
  );
}
