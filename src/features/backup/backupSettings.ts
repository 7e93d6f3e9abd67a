export type BackupFrequency = 'daily' | 'weekly' | 'monthly' | 'manual' | 'off';
export type BackupNetwork = 'wifi' | 'any';
export type BackupScope = 'chats' | 'media';

export type BackupSettings = {
  frequency: BackupFrequency;
  network: BackupNetwork;
  scope: BackupScope;
  includeVideos: boolean;
};

const soon = (): Promise<never> => Promise.reject(new Error('Not built yet'));

export const getBackupSettings = (): Promise<BackupSettings> => soon();
export const setBackupFrequency = (_frequency: BackupFrequency) => soon();
export const setBackupNetwork = (_network: BackupNetwork) => soon();
export const setBackupScope = (_scope: BackupScope) => soon();
export const setIncludeVideos = (_isIncluded: boolean) => soon();

export const networkAllowsBackup = (
  _settings: BackupSettings,
): Promise<boolean> => soon();
