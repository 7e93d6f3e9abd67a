import { Screen } from '../../components/Screen';

/** Its content comes next. */
export function PrivacyScreen() {
  return <Screen>{null}</Screen>;
}
