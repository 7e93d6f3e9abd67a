import type { SharedContentSource } from './sharedContent.types';

export const sharedContent: SharedContentSource = {
  takeAsync: async () => null,
  onShare: () => () => {},
};
