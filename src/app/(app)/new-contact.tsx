export { NewContactScreen as default } from '../../features/people/NewContactScreen';
