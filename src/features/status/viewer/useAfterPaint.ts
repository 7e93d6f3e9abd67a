import { useEffect, useState } from 'react';

/** A slow phone needs some frames more for what comes with it. */
const SETTLED_MS = 50;

/** True once the screen has shown what has this key, which null stands for nothing. */
export function useAfterPaint(key: string | null): boolean {
  const [painted, setPainted] = useState<string | null>(null);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => setPainted(key), SETTLED_MS);
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [key]);
  return key !== null && painted === key;
}
