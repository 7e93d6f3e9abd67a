import { useRouter } from 'expo-router';
import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useEffect, useState } from 'react';

import { useGoBack } from '../../components/useGoBack';
import { useStableCallback } from '../../components/useStableCallback';
import { Waiting } from '../../components/Waiting';
import { linkBrowser, sayNotLinked } from './linkBrowser';
import { webLinkOf } from './webLink';

type Props = { c?: string; k?: string };

/** Asks about the browser that showed a code, above whatever is open. */
export function WebLinkScreen(props: Props) {
  const router = useRouter();
  const [isAlone] = useState(() => !router.canGoBack());
  useEffect(() => {
    if (!isAlone) return;
    // Opened by its address.
    router.replace('/chats');
    router.push({ pathname: '/weblink', params: props });
    // eslint-disable-next-line react-hooks/exhaustive-deps -- Once.
  }, []);
  return isAlone ? null : <Question {...props} />;
}

function Question({ c, k }: Props) {
  const [link] = useState(() => webLinkOf(c, k));
  const [isAgreed, setIsAgreed] = useState(false);
  const [isOver, setIsOver] = useState(false);
  const goBack = useStableCallback(useGoBack());
  useEffect(() => {
    void (
      link ? linkBrowser(link, () => setIsAgreed(true)) : sayNotLinked()
    ).then(() => setIsOver(true));
  }, [link]);
  // Whoever has gone elsewhere meanwhile comes back to what lies beneath.
  useFocusEffect(
    useCallback(() => {
      if (isOver) goBack();
    }, [isOver, goBack]),
  );
  return isAgreed && !isOver && <Waiting isAbove />;
}
