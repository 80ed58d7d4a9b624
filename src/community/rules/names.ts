/** The allowed form of a user's name: 3 to 24 characters, of which the first is a letter. */

export const USER_NAME_PATTERN = /^[A-Za-zА-Яа-яЁё][A-Za-zА-Яа-яЁё0-9_.-]{2,23}$/;

/**
 * Checks a name, from which the caller must have removed spaces at the beginning and end. Returns null if the name is
 * allowed, otherwise the error code that the server would return, for which `server.errorText` has a text. Names can't
 * mix alphabets, because similar letters would allow imitations of other names.
 */
export function validateUserName(name: string): 'login_format' | 'login_mixed' | null {
  if (!USER_NAME_PATTERN.test(name)) return 'login_format';
  return /[A-Za-z]/.test(name) && /[А-Яа-яЁё]/.test(name) ? 'login_mixed' : null;
}
