import { Screen } from '../../../components/Screen';

export function ProfileLinkScreen({ username }: { username: string }) {
  return <Screen key={username}>{null}</Screen>;
}
