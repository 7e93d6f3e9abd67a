import { Screen } from '../../../components/Screen';

export function MyQrScreen() {
  return <Screen>{null}</Screen>;
}
