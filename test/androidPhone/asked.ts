/** How often the script has asked for what takes a real phone its time. */
export type Asked = {
  /** Statements, those of the settings among them. */
  database: number;
  /** Values that the key store had to open. */
  keyStore: number;
  server: number;
};

export const nothingAsked = (): Asked => ({
  database: 0,
  keyStore: 0,
  server: 0,
});
