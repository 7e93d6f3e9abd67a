export interface Share {
  /**
   * Offers the text to other applications. "copied": this device has no such
   * offer and put the text on the clipboard instead.
   */
  textAsync(text: string): Promise<'offered' | 'copied'>;
  /** Opens the messaging application; fails where there is none. */
  smsAsync(number: string, text: string): Promise<void>;
}
