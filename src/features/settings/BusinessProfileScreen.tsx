import { Screen } from '../../components/Screen';

export const BusinessProfileScreen = () => <Screen>{null}</Screen>;
