/** Where the server is, and the publishable key that goes with each request. */
export type BackendAddress = { url: string; key: string };
