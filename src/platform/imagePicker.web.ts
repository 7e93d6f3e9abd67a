import { chooseFiles } from './chooseFiles.web';
import type { ImagePicker } from './imagePicker.types';
import { pickedFile } from './pickedFile.web';
import { sharedFile } from './sharedFile.web';
import { takePhoto } from './webcam.web';

export const imagePicker: ImagePicker = {
  async pickAsync(kinds) {
    const accept = kinds.map((kind) => `${kind}/*`).join();
    const [file] = await chooseFiles(accept, 1);
    return file ? pickedFile(file) : null;
  },
  async pickSeveralAsync() {
    const chosen = await chooseFiles('image/*,video/*', Infinity);
    return chosen.map(sharedFile);
  },
  async captureAsync(kind) {
    // Nothing records videos in a browser: as on a phone whose camera is missing.
    const photo = kind === 'photo' ? await takePhoto() : null;
    return photo && pickedFile(photo);
  },
};
