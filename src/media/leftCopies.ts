import { files } from '../platform/files';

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

/** What somebody had in hand when the application ended. */
export async function removeLeftCopies(): Promise<void> {
  for (const { folder, made } of PLACES)
    for (const name of await files.listAsync(folder)) {
      const found = made.test(name) && (await files.infoAsync(folder + name));
      if (found && found.modifiedAt < startedAt)
        await files.removeAsync(folder + name);
    }
}
