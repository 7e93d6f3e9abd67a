/** Screenshots and recordings of the application's window. */
export interface ScreenCapture {
  /** Whether the device can keep anybody from taking them. */
  canPrevent: boolean;
  setPrevented(isPrevented: boolean): void;
}
