/** Every secret that an account keeps, except its session. */
export const PER_ACCOUNT_SECURE_KEYS = [
  'ovu_identity_signing_priv',
  'ovu_identity_kx_priv',
  'ovu_identity_signing_pub',
  'ovu_identity_kx_pub',
  'ovu_local_key_vault_v1',
  'ovu_wendral_device_id',
  'ovu_backup_recovery',
  'ovu_backup_code_unseen',
  'ovu_backup_code_reminded_at',
  'ovu_backup_auto_pass',
  'ovu_wendral_encrypt_new_chats',
  'ovu_status_privacy',
  'ovu_wendral_locked_chats',
  'ovu_wendral_chat_wallpapers',
  'ovu_phone_link_dismissed_at',
] as const;

export type AccountSecureKey = (typeof PER_ACCOUNT_SECURE_KEYS)[number];

/**
 * Everything else that an account keeps outside its database, and when it goes:
 * `signIn` with every sign-in; `account` only when the person leaves, since whoever
 * is signed out without having asked for it finds their things again; `last` when
 * nothing else is left.
 */
export const PER_ACCOUNT_PLAIN_KEYS = {
  'ovu.ownProfile.v1': 'signIn',
  ovu_server_url: 'signIn',
  ovu_fresh_sign_in: 'signIn',
  ovu_sign_in_end: 'signIn',
  ovu_live_locations: 'signIn',
  ovu_ai_consent_v1: 'signIn',
  ovu_camera_for_chat: 'signIn',
  ovu_unstored_words: 'account',
  ovu_status_words: 'account',
  ovu_notif_show_text: 'account',
  ovu_first_faces: 'account',
  ovu_unsettled_statuses: 'account',
  ovu_left_behind_by: 'account',
  ovu_last_errors: 'account',
  'ovu.appearance.theme': 'account',
  ovu_signing_out: 'last',
} as const;

export type AccountPlainKey = keyof typeof PER_ACCOUNT_PLAIN_KEYS;

/** Named for the server that gave it. */
export type SessionKey = `sb-${string}-auth-token`;
