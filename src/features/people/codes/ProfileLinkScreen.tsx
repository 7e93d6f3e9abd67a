import { Redirect, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';

import { Button } from '../../../components/Button';
import { Screen } from '../../../components/Screen';
import { StateView } from '../../../components/StateView';
import { useLater } from '../../../components/useLater';
import { useTranslation } from '../../../i18n';
import { useNetworkStore } from '../../../store/networkStore';
import { isInContactList } from '../contactsService';
import { prepareChat } from '../useReachPerson';
import { findPerson } from './findPerson';
import { useIsOwnUsername } from './useCodeOwner';

/** Most links have led on by then. */
const WORTH_SAYING_MS = 400;

type Obstacle =
  'invalidLink' | 'ownLink' | 'noUsername' | 'openFailed' | 'notInContacts';

/**
 * Leads on to the chat with the person whose link was opened. Any page may have
 * opened it, and a new chat tells the other one who came: that takes a tap.
 */
export function ProfileLinkScreen({ username = '' }: { username?: string }) {
  const name = username.replace(/^@/, '');
  return (
    <Screen key={name}>
      <ProfileLink name={name} />
    </Screen>
  );
}

function ProfileLink({ name }: { name: string }) {
  const { t } = useTranslation();
  const router = useRouter();
  const isWorthSaying = useLater(WORTH_SAYING_MS);
  const obstacle = useChatBehindLink(name);
  if (obstacle === 'notInContacts')
    return (
      <Redirect href={{ pathname: '/add-contact', params: { u: name } }} />
    );
  if (obstacle)
    return (
      <StateView
        icon="link-outline"
        title={t('directory', 'profileLink')}
        message={
          obstacle === 'noUsername'
            ? t('directory', obstacle, { name })
            : t('directory', obstacle)
        }
        action={
          <Button
            label={t('directory', 'goToChats')}
            onPress={() => router.replace('/chats')}
          />
        }
      />
    );
  return isWorthSaying ? (
    <StateView loading title={t('directory', 'opening', { username: name })} />
  ) : null;
}

/** Opens it, or says what stands in the way. */
function useChatBehindLink(name: string): Obstacle | null {
  const isOwn = useIsOwnUsername(name);
  // What failed for want of a connection is tried again with it.
  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);
  const [obstacle, setObstacle] = useState<Obstacle | null>(null);
  const known = name === '' ? 'invalidLink' : isOwn ? 'ownLink' : null;

  useEffect(() => {
    if (known) return;
    let current = true;
    async function open() {
      const person = await findPerson(name);
      if (!current) return;
      if (!person) return setObstacle('noUsername');
      const isKnown = await isInContactList(person.id);
      if (!current) return;
      if (!isKnown) return setObstacle('notInContacts');
      const openChat = await prepareChat({
        ...person,
        name: person.displayName,
      });
      if (current) openChat({ inPlace: true });
    }
    open().catch((error: unknown) => {
      console.warn('[people] Profile link not opened:', error);
      if (current) setObstacle('openFailed');
    });
    return () => {
      current = false;
    };
  }, [name, known, backOnlineAt]);
  return known ?? obstacle;
}
