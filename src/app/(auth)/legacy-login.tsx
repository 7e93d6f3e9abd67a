export { LegacyLoginScreen as default } from '../../features/auth/LegacyLoginScreen';
