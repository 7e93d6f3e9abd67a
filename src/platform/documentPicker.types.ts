export type ChosenDocument = {
  /** Where the system has it; the application may read it for now. */
  uri: string;
  name: string;
  mimeType: string | null;
  /** Null when not reported. */
  byteSize: number | null;
};

/** This build of the application has none. */
export class DocumentPickerMissingError extends Error {}

export interface DocumentPicker {
  /** Null when the person backs out. */
  pickAsync(): Promise<ChosenDocument | null>;
}
