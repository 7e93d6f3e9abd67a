import { pickFor } from '../../../utils/pickFor';

const LIGHT = [
  '#2C29B3',
  '#0A6F8C',
  '#0E7A45',
  '#7A2BD9',
  '#A85600',
  '#C81440',
  '#0754E8',
  '#51688C',
] as const;
const DARK = [
  '#C9C7FF',
  '#7FE3FF',
  '#6FE3AC',
  '#C9A6FF',
  '#FFC170',
  '#FF8FA6',
  '#8FB6FF',
  '#AFC1D8',
] as const;

/** The colour of somebody's name, the same in every group. */
export const senderColor = (userId: string, isDark: boolean): string =>
  pickFor(userId, isDark ? DARK : LIGHT);
