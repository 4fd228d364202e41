/** Calls that run before, beside or after the socket: sign-in, sign-out, media, traces. */
export interface SignInStore {}
