import {
  Contact,
  ContactField,
  getPermissionsAsync,
  requestPermissionsAsync,
} from 'expo-contacts';
import { Linking } from 'react-native';

import type { AddressBook } from './contacts.types';

export const addressBook: AddressBook = {
  isAllowedAsync: async () => (await getPermissionsAsync()).granted,
  requestAsync: async () => (await requestPermissionsAsync()).granted,
  openSettingsAsync: () => Linking.openSettings(),
  async listAsync() {
    const entries = await Contact.getAllDetails([
      ContactField.FULL_NAME,
      ContactField.PHONES,
    ]);
    return entries.map(({ fullName, phones }) => ({
      name: fullName ?? '',
      numbers: (phones ?? []).flatMap(({ number }) => number ?? []),
    }));
  },
};
