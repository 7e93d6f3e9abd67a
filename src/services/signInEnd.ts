/**
 * Why the server has ended this phone's sign-in: another phone has claimed the
 * account, this one was removed in the settings, or nobody knows.
 */
export type SignInEnd = 'replaced' | 'removed' | null;

let end: SignInEnd = null;

/** From whoever learns it first: a refused request, or the account's own channel. */
export function noteSignInEnd(why: SignInEnd): void {
  end = why ?? end;
}

/** Once: the next sign-in ends for reasons of its own. */
export function takeSignInEnd(): SignInEnd {
  const why = end;
  end = null;
  return why;
}
