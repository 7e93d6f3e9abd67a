import { Screen } from '../../components/Screen';
import { Waiting } from '../../components/Waiting';

export function AdminDashboardScreen() {
  return (
    <Screen>
      <Waiting />
    </Screen>
  );
}
