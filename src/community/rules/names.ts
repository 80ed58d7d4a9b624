/** The name under which a person writes. */

export const NAME_RE = /^[A-Za-zА-Яа-яЁё][A-Za-zА-Яа-яЁё0-9_.-]{2,23}$/;

/**
 * The first rule that a trimmed name breaks, as the code of the server's refusal: `server.errorText({ code })` words it.
 * Mixed alphabets would let one name pass for another.
 */
export function validateName(name: string): 'login_format' | 'login_mixed' | null {
  if (!NAME_RE.test(name)) return 'login_format';
  return /[A-Za-z]/.test(name) && /[А-Яа-яЁё]/.test(name) ? 'login_mixed' : null;
}
