/**
 * Checks email addresses, passwords and codes. Each function returns the first problem as a text for the user, or an
 * empty text.
 */
import { T } from '../../foundation/i18n';

const ADDRESS_PART = String.raw`[^\s@<>"',;:()[\]\\]`;
const EMAIL_PATTERN = new RegExp(`^${ADDRESS_PART}{1,64}@${ADDRESS_PART}+\\.${ADDRESS_PART}{2,}$`);
// Not translated: frequent passwords.
const WEAK_PASSWORDS = new Set([
  '12345678',
  '123456789',
  '1234567890',
  '87654321',
  '11111111',
  '00000000',
  'qwertyui',
  'qwerty123',
  'йцукенгш',
  'password',
  'password1',
  'пароль123',
  'iloveyou',
  'abcd1234',
  'jovimar',
]);

export function getEmailError(mail: string): string {
  return EMAIL_PATTERN.test(mail) ? '' : T('Введите адрес электронной почты');
}

export function getPasswordError(password: string, login = ''): string {
  const lower = password.toLowerCase();
  if (password.length < 8) return T('Пароль — не короче 8 знаков');
  if (WEAK_PASSWORDS.has(lower) || new Set(password).size === 1) return T('Этот пароль слишком простой');
  return login.length >= 4 && lower.includes(login.toLowerCase()) ? T('Пароль не должен повторять адрес почты') : '';
}

/**
 * Checks a new password and its repetition. The password must not contain the part of the email address before the "@",
 * unless this part is shorter than four characters.
 */
export function validateNewPassword(password: string, repeatedPassword: string, email = ''): string {
  return (
    getPasswordError(password, email.split('@')[0]) || (password === repeatedPassword ? '' : T('Пароли не совпадают'))
  );
}

export function getLoginError(login: string): string {
  if (!/^[a-zа-яё][\wа-яё.-]{2,23}$/i.test(login))
    return T('Логин: от 3 до 24 знаков — буквы, цифры, «_», «.», «-», в начале буква');
  const mixesAlphabets = /[a-z]/i.test(login) && /[а-яё]/i.test(login);
  return mixesAlphabets ? T('В логине буквы одного алфавита: только латиница или только кириллица') : '';
}

export function validatePasswordNotEmpty(password: string): string {
  return password ? '' : T('Введите пароль');
}

export function validateEmailCodeFormat(code: string): string {
  return /^\d{6}$/.test(code) ? '' : T('Введите 6 цифр из письма');
}

/**
 * Returns a message for the user if the text is neither an authenticator code of six digits nor a recovery code,
 * otherwise an empty text.
 */
export function validateTotpOrRecoveryCodeFormat(code: string): string {
  const isValid = /^\d{6}$/.test(code.replace(/\s/g, '')) || code.replace(/[^a-z\d]/gi, '').length === 8;
  return isValid ? '' : T('Введите 6 цифр аутентификатора или резервный код');
}
