import { Screen } from '../../../components/Screen';

type Props = {
  /** The username. */
  u?: string;
  via?: string;
};

export function AddContactScreen({ u }: Props) {
  return <Screen key={u}>{null}</Screen>;
}
