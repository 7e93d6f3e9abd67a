import { Screen } from '../../components/Screen';

export function AddMembersScreen({ id }: { id: string }) {
  return <Screen key={id}>{null}</Screen>;
}
