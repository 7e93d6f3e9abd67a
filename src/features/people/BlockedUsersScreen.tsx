import { Screen } from '../../components/Screen';

/** Its content comes next. */
export function BlockedUsersScreen() {
  return <Screen>{null}</Screen>;
}
