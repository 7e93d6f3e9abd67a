/** A page gets pushes only while somebody is signed in, and learns of them then. */
export {};
