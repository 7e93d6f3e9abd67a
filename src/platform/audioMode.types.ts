export type AudioMode = {
  inCall: boolean;
  /** Instead of held to the ear. */
  speakerOn: boolean;
};

/** The way that sound takes, where the phone's own calls don't set it. */
export interface AudioModeDoor {
  setAsync(mode: AudioMode): Promise<void>;
}
