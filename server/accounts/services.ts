/** What the paths of the account share. */
import { Copies } from '../copy/copies';
import type { Database } from '../database';
import { prepared } from '../database/prepared';
import { LetterCodes } from '../letters/codes';
import { SecurityNotices } from '../letters/security-notices';
import { Mailer } from '../letters/mailer';
import { StoredRateLimiters } from '../requests/kit/stored-rate-limiters';
import { serverKey } from '../secrets';
import { type IsHome, Sessions } from '../sessions/sessions';
import type { Settings } from '../settings';
import { Authenticators } from './authenticators';
import { PasswordGuard } from './password-guard';
import { People } from './people';
import { Accounts } from './records';

export function createAccountServices(db: Database, settings: Settings) {
  const { unlimited = false, admins = [] } = settings;
  const sql = prepared(db);
  const key = serverKey(db, settings.dataDir, settings.secretKey);
  const accounts = new Accounts(db, sql, key);
  const sessions = new Sessions(db, sql);
  const kept = new StoredRateLimiters(db, sql, key);
  const post = new Mailer(kept, settings);
  const isHome: IsHome = (mail, ip) => sessions.cameFrom(accounts.byMail(mail)?.id, ip);
  return {
    settings,
    db,
    sql,
    key,
    accounts,
    sessions,
    kept,
    post,
    ownerLetters: new SecurityNotices(db, sql, post, kept, unlimited),
    people: new People(accounts, sessions, admins),
    codes: new LetterCodes(sql, key, post, kept, isHome, unlimited),
    guesses: new PasswordGuard(accounts, kept, isHome, unlimited),
    authenticators: new Authenticators(db, sql, key, kept),
    copies: new Copies(db, sql),
  };
}

export type AccountServices = ReturnType<typeof createAccountServices>;
