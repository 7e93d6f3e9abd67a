export interface Orientation {
  allowAllAsync(): Promise<void>;
  keepUprightAsync(): Promise<void>;
}
