import { Screen } from '../../../components/Screen';

type Props = {
  /** The chat's. */
  id: string;
  /** A link or an id to begin with. */
  video?: string;
};

export const WatchTogetherScreen = (_: Props) => <Screen>{null}</Screen>;
