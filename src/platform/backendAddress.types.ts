/** Where the server is, and the publishable key that goes with each request. */
export type BackendAddress = { url: string; key: string };

/** Only the local server is asked with it. */
export const LOCAL_KEY = 'sb_publishable_local';
