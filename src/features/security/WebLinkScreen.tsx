import { Screen } from '../../components/Screen';

/** Its content comes next. */
export function WebLinkScreen(_: { c?: string; k?: string }) {
  return <Screen>{null}</Screen>;
}
