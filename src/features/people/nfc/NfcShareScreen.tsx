import { Screen } from '../../../components/Screen';

export function NfcShareScreen() {
  return <Screen>{null}</Screen>;
}
