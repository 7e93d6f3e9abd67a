export { becomeOnlyWindow } from './onlyWindow.ts';
