/*
 * Runs the validators on sample texts. An empty result means acceptance, so filtering both lists
 * together must leave exactly the good texts in their order.
 */
import { expect, test } from 'vitest';
import { getLoginError, getEmailError, validateNewPassword, validateTotpOrRecoveryCodeFormat } from './validation';

test.each([
  [
    getEmailError,
    ['a@b.cc', 'имя+1@почта.рф', `${'a'.repeat(64)}@b.c.de`],
    ['a@b.c', 'a b@c.de', '@b.cc', 'a@b@c.de', 'a,b@c.de', `${'a'.repeat(65)}@b.cc`],
  ],
  [validateTotpOrRecoveryCodeFormat, ['123 456', 'abcd-EF12'], ['12345', '1234567', 'abcdef']],
  [getLoginError, ['Ёжик_1', 'a.b'], ['1abc', 'ab', 'Ivаn']],
])('%o accepts valid texts and rejects invalid ones', (problem, good, bad) => {
  expect([...good, ...bad].filter((text) => !problem(text))).toEqual(good);
});

test.each([
  ['jovimar', '', 'не короче'],
  ['PassWord1', '', 'слишком простой'],
  ['ззззззззз', '', 'слишком простой'],
  ['my-IVAN-1990', 'ivan@mail.example', 'повторять адрес'],
  ['my-IDA-1990', 'ida@mail.example', 'не совпадают'],
])('the first problem reported for the new password %s', (password, mail, objection) => {
  // The repetition never matches, so "не совпадают" appears only if no earlier rule objects. That
  // happens for `ida`, whose three characters are too few for the comparison with the address.
  expect(validateNewPassword(password, 'another', mail)).toContain(objection);
});
