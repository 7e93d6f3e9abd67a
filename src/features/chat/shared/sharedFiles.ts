import type { SharedFile } from '../../../database/dao/attachmentsDao';

const isMedia = ({ mimeType }: SharedFile) => /^(image|video)\//.test(mimeType);
const isSound = ({ mimeType }: SharedFile) => mimeType.startsWith('audio/');

/** What there is to look at and to read; what is only heard is in neither. */
export const sortFiles = (files: SharedFile[]) => ({
  media: files.filter(isMedia),
  documents: files.filter((file) => !isMedia(file) && !isSound(file)),
});
