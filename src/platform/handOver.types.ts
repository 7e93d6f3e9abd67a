export type GivenFile = {
  uri: string;
  /** What it is called where it goes. */
  name: string;
  mimeType: string;
};

/** Where files go that leave the application. A browser downloads them all. */
export interface HandOver {
  /** Among the phone's photos and videos; fails where that isn't allowed. */
  toGalleryAsync(file: GivenFile): Promise<void>;
  /** To whatever the person chooses. False where nothing can be chosen. */
  shareAsync(file: GivenFile, title: string): Promise<boolean>;
  /** To an application that opens such files; fails where there is none. */
  openAsync(file: GivenFile): Promise<void>;
}
