export interface Locale {
  /** The preferred languages' codes in lower case, best first. */
  languages(): string[];
  /** Upper-case region of the first preferred locale. */
  region(): string | null;
  /** Name of the time zone, such as "Asia/Beirut". */
  timeZone(): string | null;
  /** The system's setting, whatever the language. */
  uses24HourClock(): boolean;
}
