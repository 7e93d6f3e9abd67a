import { Screen } from '../../components/Screen';

/** Its content comes next. */
export function VerifyIdentityScreen(_: { deviceId: string }) {
  return <Screen>{null}</Screen>;
}
