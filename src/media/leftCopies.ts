import { files } from '../platform/files';
import { findLeftPhoto } from './leftPhoto';

/** Where pickers and editors put what they make until it is sent or dropped. */
const PLACES = [
  {
    folder: files.cacheFolder,
    made: /^(picture|cut-|export-|wendral-chat-history-)/,
  },
  { folder: `${files.cacheFolder}ImagePicker/`, made: /./ },
  { folder: `${files.cacheFolder}ImageManipulator/`, made: /./ },
];

const startedAt = Date.now();

/** What somebody had in hand when the application ended, unless a chat still gets it. */
export async function removeLeftCopies(): Promise<void> {
  const waiting = await findLeftPhoto();
  for (const { folder, made } of PLACES)
    for (const name of await files.listAsync(folder)) {
      if (folder + name === waiting?.uri) continue;
      const found = made.test(name) && (await files.infoAsync(folder + name));
      if (found && found.modifiedAt < startedAt)
        await files.removeAsync(folder + name);
    }
}
