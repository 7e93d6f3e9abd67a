import type { StreamView } from './rtc.types';

export const LazyRTCView: StreamView = () => null;
