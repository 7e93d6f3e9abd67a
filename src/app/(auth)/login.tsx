import { PhoneSignIn } from '../../features/auth/PhoneSignIn';

export default function LoginRoute() {
  return <PhoneSignIn />;
}
