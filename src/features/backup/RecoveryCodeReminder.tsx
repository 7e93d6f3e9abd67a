export const RecoveryCodeReminder = () => null;
