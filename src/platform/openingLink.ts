import { NativeModule, requireOptionalNativeModule } from 'expo';

import type { OpeningLink } from './openingLink.types';

declare class OvuShare extends NativeModule {
  takeLink(): string | null;
}

/** Not every build has it. */
const module = requireOptionalNativeModule<OvuShare>('OvuShare');

export const openingLink: OpeningLink = {
  take: (given) => (module ? module.takeLink() : given),
};
