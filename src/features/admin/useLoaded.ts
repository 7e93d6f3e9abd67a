import { useCallback, useRef, useState } from 'react';

export type Loaded<Data> = {
  /** The newest that came, also when a later try has failed. */
  data: Data | undefined;
  failure: unknown;
  load: () => Promise<void>;
  change: (how: (data: Data) => Data) => void;
};

/** What the server last said, and whether the last try came to nothing. */
export function useLoaded<Data>(ask: () => Promise<Data>): Loaded<Data> {
  const [data, setData] = useState<Data>();
  const [failure, setFailure] = useState<unknown>();
  const tries = useRef(0);

  const load = useCallback(async () => {
    tries.current += 1;
    const own = tries.current;
    try {
      const answer = await ask();
      if (own !== tries.current) return;
      setData(answer);
      setFailure(undefined);
    } catch (error) {
      if (own === tries.current) setFailure(error);
    }
  }, [ask]);

  const change = useCallback(
    (how: (data: Data) => Data) =>
      setData((before) => (before === undefined ? before : how(before))),
    [],
  );
  return { data, failure, load, change };
}
