import type { TextStyle } from 'react-native';

/** Fields show by their own frame that they are typed into. */
export const noOutline: TextStyle = {};
