import { Screen } from '../../components/Screen';

export function GroupInfoScreen({ id }: { id: string }) {
  return <Screen key={id}>{null}</Screen>;
}
