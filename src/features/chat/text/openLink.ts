import { t } from '../../../i18n';
import { links } from '../../../platform/links';
import { withoutDetour } from '../../../services/invite';
import { showAlert } from '../../../store/dialogs';
import { hostOf, linkSafetyWarning } from './linkSafety';

/** The one way to open an address that somebody else wrote. */
export function openLinkWithWarning(link: string): void {
  const url = withoutDetour(link);
  const open = () =>
    void links
      .openAsync(url)
      .catch((error: unknown) =>
        console.warn('[Links] Nothing opens the address:', error),
      );
  const warning = linkSafetyWarning(url);
  if (!warning) {
    open();
    return;
  }
  showAlert(
    t('links', 'check'),
    `${warning}\n\n${t('links', 'destination', { address: hostOf(url) || url })}`,
    [
      { text: t('common', 'cancel'), style: 'cancel' },
      { text: t('links', 'openAnyway'), onPress: open },
    ],
  );
}
