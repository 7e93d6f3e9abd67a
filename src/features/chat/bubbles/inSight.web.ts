/** Browsers let rest by themselves what nobody sees. */
export const sightOfList = {};
export const useIsInSight = () => true;
