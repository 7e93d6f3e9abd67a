import { Activity, useContext, useState } from 'react';

import { BuiltAheadContext } from '../../../platform/coveredScreen';
import { StatusViewerScreen } from './StatusViewerScreen';

/**
 * May be built before somebody opens it: hidden, it has no effects, so nothing is
 * asked for or marked as seen.
 */
export function StatusScreen({ authorId }: { authorId: string }) {
  const isAhead = useContext(BuiltAheadContext);
  const [built, setBuilt] = useState({ isAhead, count: 0 });
  // The browser's way back leaves the screen built: the next time it begins anew.
  if (built.isAhead !== isAhead)
    setBuilt({ isAhead, count: built.count + Number(isAhead) });
  return (
    <Activity mode={isAhead ? 'hidden' : 'visible'}>
      <StatusViewerScreen
        key={`${authorId} ${built.count}`}
        authorId={authorId}
      />
    </Activity>
  );
}
