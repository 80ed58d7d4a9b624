/** The sheets for signing in, signing up and changing the account, as members of `QZ.forms`. */
import { QZ } from '../foundation/qz';
import { changePasswordSheet, mailSheet } from './sheets/email-and-password';
import { deleteAccountSheet } from './sheets/account-deletion';
import { totpField } from './sheets/form-parts';
import { oauthSheet } from './sheets/oauth-sheet';
import { OAUTH, oauthButtons, oauthName } from './sheets/oauth-providers';
import { resetSheet } from './sheets/password-reset';
import { loginProblem, mailProblem, passwordProblem } from './sheets/validation';
import { accountManage, accountSheet, authSheet, signInSheet } from './sheets/sign-in';

export const accountForms = {
  accountSheet,
  accountManage,
  authSheet,
  signInSheet,
  oauthSheet,
  resetSheet,
  mailSheet,
  changePasswordSheet,
  deleteAccountSheet,
  OAUTH,
  oauthName,
  oauthButtons,
  totpField,
  mailProblem,
  passwordProblem,
  loginProblem,
};

QZ.forms = Object.assign(QZ.forms ?? {}, accountForms);
