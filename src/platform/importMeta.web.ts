/**
 * Compiled packages ask where their script lies. Expo tells them in the page only,
 * so a thread beside it imports this first.
 */
Object.assign(globalThis, { __ExpoImportMetaRegistry: { url: location.href } });

export {};
