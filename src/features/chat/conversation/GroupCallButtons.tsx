import { useEffect } from 'react';

import { prefetchIceServers } from '../../../calls/media/iceServers';
import { IconButton } from '../../../components/IconButton';
import { useTranslation } from '../../../i18n';
import { startGroupCall } from '../../calls/rooms/openRoom';

type Props = { conversationId: string; name: string };

/** Ring for everybody in the group. */
export function GroupCallButtons({ conversationId, name }: Props) {
  const { t } = useTranslation();
  useEffect(prefetchIceServers, [conversationId]);
  return (
    <>
      <IconButton
        variant="narrow"
        icon="videocam-outline"
        label={t('conversation', 'startGroupVideoCall')}
        onPress={() => void startGroupCall(conversationId, 'video', name)}
      />
      <IconButton
        variant="narrow"
        icon="call-outline"
        label={t('conversation', 'startGroupVoiceCall')}
        onPress={() => void startGroupCall(conversationId, 'audio', name)}
      />
    </>
  );
}
