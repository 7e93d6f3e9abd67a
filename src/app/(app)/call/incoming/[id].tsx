import { signedInScreen } from '../../../../startup/signedInScreen';

// It shows the call that there is.
export default signedInScreen((part) => part.IncomingCallScreen);
