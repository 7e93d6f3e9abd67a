export { TabsLayout as default } from '../../../startup/TabsLayout';
