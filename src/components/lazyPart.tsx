import { type ComponentType, useEffect, useState } from 'react';

import { t } from '../i18n';
import { RetryNote } from './RetryNote';
import { Waiting } from './Waiting';

/**
 * A component whose script is loaded when it is first drawn. Without a network a
 * browser can't; then the person can try again.
 */
export function lazyPart<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  let loaded: ComponentType<Props> | null = null;
  return function LazyPart(props: Props) {
    const [Part, setPart] = useState(() => loaded);
    const [hasFailed, setHasFailed] = useState(false);
    useEffect(() => {
      if (Part || hasFailed) return;
      load().then(
        (part) => {
          loaded = part;
          setPart(() => part);
        },
        () => setHasFailed(true),
      );
    }, [Part, hasFailed]);

    if (Part) return <Part {...props} />;
    if (!hasFailed) return <Waiting />;
    return (
      <RetryNote
        text={t('viewer', 'openFailed')}
        onRetry={() => setHasFailed(false)}
      />
    );
  };
}
