import { t } from '../../i18n';
import { forgetSignInEnd, readSignInEnd } from '../../services/signInEnd';
import { isSigningOut } from '../../services/signOutHooks';
import { showAlert } from '../../store/dialogs';

let isTold = false;

/** For somebody who was signed out without having asked for it. */
export function tellOfSignInEnd(): void {
  const why = readSignInEnd();
  if (why === null || isTold || isSigningOut()) return;
  isTold = true;
  const close = () => {
    isTold = false;
    forgetSignInEnd();
  };
  showAlert(t('signedOut', 'title'), t('signedOut', why), [
    { text: t('chat', 'ok'), onPress: close },
  ]);
}
