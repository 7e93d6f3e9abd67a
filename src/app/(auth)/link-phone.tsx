export { LinkPhoneScreen as default } from '../../features/auth/LinkPhoneScreen';
