import { Screen } from '../../../components/Screen';

type Props = {
  /** The person's. */
  id: string;
  /** The direct chat with them, when the screen was opened from it. */
  conversationId?: string;
};

export function ContactScreen({ id }: Props) {
  return <Screen key={id}>{null}</Screen>;
}
