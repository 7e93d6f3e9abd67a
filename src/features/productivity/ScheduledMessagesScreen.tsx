import { Screen } from '../../components/Screen';

export const ScheduledMessagesScreen = () => <Screen>{null}</Screen>;
