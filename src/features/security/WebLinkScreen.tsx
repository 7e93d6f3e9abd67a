import { useNavigation } from 'expo-router';
import { useEffect, useState } from 'react';

import { useGoBack } from '../../components/useGoBack';
import { useStableCallback } from '../../components/useStableCallback';
import { Waiting } from '../../components/Waiting';
import { linkBrowser, sayNotLinked } from './linkBrowser';
import { webLinkOf } from './webLink';

/** Asks about the browser that showed a code, above whatever is open. */
export function WebLinkScreen({ c, k }: { c?: string; k?: string }) {
  const [link] = useState(() => webLinkOf(c, k));
  const [isAgreed, setIsAgreed] = useState(false);
  const navigation = useNavigation();
  const goBack = useGoBack();
  const leave = useStableCallback(() => {
    // The person may have gone elsewhere meanwhile.
    if (navigation.isFocused()) goBack();
  });
  useEffect(() => {
    void (
      link ? linkBrowser(link, () => setIsAgreed(true)) : sayNotLinked()
    ).then(leave);
  }, [link, leave]);
  return isAgreed && <Waiting isAbove />;
}
