import { Screen } from '../../components/Screen';

export function CreateGroupScreen() {
  return <Screen>{null}</Screen>;
}
