import { Screen } from '../../components/Screen';

/** Its content comes next. */
export function SecurityScreen() {
  return <Screen>{null}</Screen>;
}
