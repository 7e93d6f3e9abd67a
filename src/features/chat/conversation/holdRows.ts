import type { HostInstance } from 'react-native';

/** A phone's list keeps its place by itself. */
export const holdRows: (room: HostInstance | null) => void = () => undefined;
