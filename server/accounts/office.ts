/** What the paths of the account share. */
import { Copies } from '../copy/copies';
import type { Database } from '../database';
import { prepared } from '../database/prepared';
import { LetterCodes } from '../letters/codes';
import { OwnerLetters } from '../letters/owner-letters';
import { Post } from '../letters/post';
import { KeptTallies } from '../requests/kit/kept-tally';
import { serverKey } from '../secrets';
import { type IsHome, Sessions } from '../sessions/sessions';
import type { Settings } from '../settings';
import { Authenticators } from './authenticators';
import { Guesses } from './guesses';
import { People } from './people';
import { Accounts } from './records';

export function openOffice(db: Database, settings: Settings) {
  const { unlimited = false, admins = [] } = settings;
  const sql = prepared(db);
  const key = serverKey(db, settings.dataDir, settings.secretKey);
  const accounts = new Accounts(db, sql, key);
  const sessions = new Sessions(db, sql);
  const kept = new KeptTallies(db, sql, key);
  const post = new Post(kept, settings);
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
    ownerLetters: new OwnerLetters(db, sql, post, kept, unlimited),
    people: new People(accounts, sessions, admins),
    codes: new LetterCodes(sql, key, post, kept, isHome, unlimited),
    guesses: new Guesses(accounts, kept, isHome, unlimited),
    authenticators: new Authenticators(db, sql, key, kept),
    copies: new Copies(db, sql),
  };
}

export type Office = ReturnType<typeof openOffice>;
