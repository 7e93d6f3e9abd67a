import { signedInScreen } from '../../startup/signedInScreen';

export default signedInScreen((part) => part.DirectoryScreen);
