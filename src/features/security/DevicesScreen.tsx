import { Screen } from '../../components/Screen';

/** Its content comes next. */
export function DevicesScreen() {
  return <Screen>{null}</Screen>;
}
