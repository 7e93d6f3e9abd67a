import { fileCipher, type FileCipher } from './fileCipher';

/** Where the thread that draws is another one anyway. */
export const fileCipherAside: FileCipher = fileCipher;
