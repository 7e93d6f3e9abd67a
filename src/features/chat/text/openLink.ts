import { links } from '../../../platform/links';
import { showAlert } from '../../../store/dialogs';
import { hostOf, linkSafetyWarning } from './linkSafety';

/** The one way to open an address that somebody else wrote. */
export function openLinkWithWarning(url: string): void {
  const open = () => void links.openAsync(url).catch(() => undefined);
  const warning = linkSafetyWarning(url);
  if (!warning) {
    open();
    return;
  }
  showAlert(
    'Check this link',
    `${warning}\n\nDestination: ${hostOf(url) || url}`,
    [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Open anyway', onPress: open },
    ],
  );
}
