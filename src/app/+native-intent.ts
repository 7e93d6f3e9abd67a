export { redirectSystemPath } from '../startup/incomingLinks';
