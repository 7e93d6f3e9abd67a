import { BackendError } from './errors';

/** How the sign-in service is set: this one like that of a hosted project. */
export type SignInSettings = {
  /** Nobody gets in with a number before a code has proved it. */
  confirmsNumbers: boolean;
  /** How long a code is good. */
  codeSeconds: number;
  /** How soon a number may ask for another one. */
  codeWaitSeconds: number;
  /** How long a refresh token that has been used is still good. */
  reuseSeconds: number;
  /** Of all people together. */
  codesAnHour: number;
  /** The rest counts for five minutes, and for each address. */
  signIns: number;
  verifications: number;
  renewals: number;
};

/** As much of TOML as the file has: sections, and a plain value on each line. */
function readValues(text: string): Map<string, unknown> {
  const values = new Map<string, unknown>();
  let section = '';
  for (const line of text.split('\n')) {
    const [, head] = /^\[([\w.-]+)\]$/.exec(line) ?? [];
    if (head) section = head;
    const [, key, value] = /^(\w+) = (.+)$/.exec(line) ?? [];
    if (key && value) values.set(`${section}.${key}`, JSON.parse(value));
  }
  return values;
}

export function readSignInSettings(config: string): SignInSettings {
  const values = readValues(config);
  const read = (name: string) => {
    const value = values.get(`auth.${name}`);
    if (value !== undefined) return value;
    throw new BackendError(`supabase/config.toml lacks auth.${name}.`);
  };
  return {
    confirmsNumbers: read('sms.enable_confirmations') === true,
    codeSeconds: Number(read('sms.otp_expiry')),
    codeWaitSeconds: Number.parseInt(String(read('sms.max_frequency'))),
    reuseSeconds: Number(read('refresh_token_reuse_interval')),
    codesAnHour: Number(read('rate_limit.sms_sent')),
    signIns: Number(read('rate_limit.sign_in_sign_ups')),
    verifications: Number(read('rate_limit.token_verifications')),
    renewals: Number(read('rate_limit.token_refresh')),
  };
}
