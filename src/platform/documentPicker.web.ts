import { addressOf } from './blobAddresses.web';
import { chooseFiles } from './chooseFiles.web';
import type { DocumentPicker } from './documentPicker.types';

export const documentPicker: DocumentPicker = {
  async pickAsync() {
    const [file] = await chooseFiles('', 1);
    return file
      ? {
          uri: addressOf(file),
          name: file.name,
          mimeType: file.type || null,
          byteSize: file.size,
        }
      : null;
  },
};
