/** The system's own buttons at the bottom of the phone. */
export interface SystemNavigationBar {
  setDarkButtons(dark: boolean): void;
}
