export const RestoreBackupScreen = () => null;
