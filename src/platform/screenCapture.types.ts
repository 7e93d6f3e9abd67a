/** Screenshots and recordings of the application's window. */
export interface ScreenCapture {
  preventAsync(): Promise<void>;
  allowAsync(): Promise<void>;
}
