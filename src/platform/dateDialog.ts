import { DateTimePickerAndroid } from '@react-native-community/datetimepicker';

import { locale } from './locale';

type Question = {
  part: 'date' | 'time';
  value: Date;
  /** Days before this one can't be chosen. */
  earliest?: Date;
};

/** The phone's own calendar and clock. A browser has fields instead. */
export const dateDialog = {
  /** Null when nothing was chosen. */
  askAsync: ({ part, value, earliest }: Question): Promise<Date | null> =>
    new Promise((resolve, reject) =>
      DateTimePickerAndroid.open({
        mode: part,
        value,
        minimumDate: earliest,
        is24Hour: locale.uses24HourClock(),
        onValueChange: (_, chosen) => resolve(chosen),
        onDismiss: () => resolve(null),
        onError: reject,
      }),
    ),
  async closeAsync(part: Question['part']): Promise<void> {
    await DateTimePickerAndroid.dismiss(part);
  },
};
