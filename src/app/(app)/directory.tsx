export { DirectoryScreen as default } from '../../features/people/DirectoryScreen';
