import type { Playable } from './playable';

export interface OpenSound extends Playable {
  /** 1 is as it was recorded. Voices keep their pitch. */
  setSpeed(speed: number): void;
}

/** `address`: what `viewAddress` gives. */
export type SoundDoor = { open(address: string): OpenSound };
