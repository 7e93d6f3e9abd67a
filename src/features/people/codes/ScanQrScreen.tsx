import { Screen } from '../../../components/Screen';

export function ScanQrScreen() {
  return <Screen>{null}</Screen>;
}
