import { chooseFiles } from './chooseFiles.web';
import type { ImagePicker } from './imagePicker.types';
import { pickedFile } from './pickedFile.web';
import { takePhoto } from './webcam.web';

export const imagePicker: ImagePicker = {
  async pickAsync({ kinds, limit }) {
    const accept = kinds.map((kind) => `${kind}/*`).join();
    return Promise.all((await chooseFiles(accept, limit)).map(pickedFile));
  },
  async captureAsync(kind) {
    // Nothing records videos in a browser: as on a phone whose camera is missing.
    const photo = kind === 'photo' ? await takePhoto() : null;
    return photo && pickedFile(photo);
  },
};
