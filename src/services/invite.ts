import { backendAddress } from '../platform/backendAddress';
import { share } from '../platform/share';
import { inOtherApp } from './appLockHold';
import { useAuthStore } from './authStore';
import { DOWNLOAD_LINK } from './links';
import { shareText } from './shareText';

export function inviteMessage(): string {
  const username = useAuthStore.getState().profile?.username;
  return [
    'Join me on Wendral: free messages and calls, end-to-end encrypted, with a free AI assistant.',
    ...(DOWNLOAD_LINK ? [`Download it: ${DOWNLOAD_LINK}`] : []),
    ...(username ? [`Then find me as @${username}.`] : []),
  ].join('\n\n');
}

export const shareInvite = () => shareText(inviteMessage());

/** A page of the server, which leads into the application. */
export const profileLink = (username: string): string =>
  `${backendAddress.url}/functions/v1/u/${encodeURIComponent(username)}`;

/** Where such a page would lead. Any other address stays as it is. */
export function withoutDetour(address: string): string {
  const pages = profileLink('');
  return address.startsWith(pages)
    ? `ovuwendral://u/${address.slice(pages.length)}`
    : address;
}

export async function shareMyLink(): Promise<void> {
  const username = useAuthStore.getState().profile?.username;
  if (username)
    await shareText(`Chat with me on Wendral: ${profileLink(username)}`);
}

/** By text message; where there is none, by whatever the person chooses. */
export async function inviteBySms(number: string): Promise<void> {
  await inOtherApp(() => share.smsAsync(number, inviteMessage())).catch(
    shareInvite,
  );
}
