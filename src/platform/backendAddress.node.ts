import { type BackendAddress, LOCAL_KEY } from './backendAddress.types';
import { phone } from './phone.node';

export const backendAddress: BackendAddress = {
  // Tests without a server never ask one, but the client wants an address.
  url: phone.backendUrl || 'http://127.0.0.1:9',
  key: LOCAL_KEY,
};
