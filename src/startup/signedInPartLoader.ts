import { sodium } from '../platform/sodium';
import * as part from './signedInPart';

/** A phone has everything in one script, whose modules run when they are used. */
export const loadSignedInPart = async (): Promise<void> => sodium.ready;
export const hasSignedInPart = () => true;
export const onSignedInPart: (tell: () => void) => () => void = () => () =>
  undefined;
export const signedInPart = () => part;
