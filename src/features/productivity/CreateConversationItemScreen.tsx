import { Screen } from '../../components/Screen';

type Props = { id: string; kind?: string };

export const CreateConversationItemScreen = (_: Props) => (
  <Screen>{null}</Screen>
);
