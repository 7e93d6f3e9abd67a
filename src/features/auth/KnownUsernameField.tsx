import type { Ref } from 'react';
import type { TextInput, TextInputProps } from 'react-native';

import { FormField } from '../../components/FormField';
import { useTranslation } from '../../i18n';

type Props = TextInputProps & { ref?: Ref<TextInput> };

/** For the username of an account that is there already. */
export function KnownUsernameField(props: Props) {
  const { t } = useTranslation();
  return (
    <FormField
      {...props}
      label={t('signIn', 'username')}
      icon="at-outline"
      placeholder={t('signIn', 'usernamePlaceholder')}
      autoCapitalize="none"
      autoCorrect={false}
      spellCheck={false}
      autoComplete="username"
      returnKeyType="next"
      submitBehavior="submit"
    />
  );
}
