import { laterScreen } from '../../startup/laterScreen';

export default laterScreen((part) => part.RestoreBackupScreen);
