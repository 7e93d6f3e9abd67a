/** Applications open by a tap. */
export const useIsTouched = (): boolean => true;
