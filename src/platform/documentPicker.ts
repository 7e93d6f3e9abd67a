import {
  DocumentPickerMissingError,
  type DocumentPicker,
} from './documentPicker.types';

async function load() {
  try {
    return await import('expo-document-picker');
  } catch (cause) {
    throw new DocumentPickerMissingError('No document picker', { cause });
  }
}

export const documentPicker: DocumentPicker = {
  async pickAsync() {
    const { getDocumentAsync } = await load();
    const { assets } = await getDocumentAsync({
      // The copy would hold the screen up, and be made of any size.
      copyToCacheDirectory: false,
    });
    const [chosen] = assets ?? [];
    if (!chosen) return null;
    const { uri, name, mimeType, size } = chosen;
    return { uri, name, mimeType: mimeType ?? null, byteSize: size ?? null };
  },
};
