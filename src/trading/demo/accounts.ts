/** Whose the accounts are: the demo account is the diary's, a session's is its replay's. */
import { saveChange } from '../../app/save';
import { engine } from '../../diary/engine';
import { store } from '../../foundation/store';
import { recordOr } from '../../foundation/untrusted';
import { Account } from '../account/account';
import { blank, noteMove, positive } from '../account/record';
import { repaired } from '../account/repair';
import { knownPrice } from './last-price';

/** The dollars of the account that stands in while no diary is open. */
export const START = 100_000;
const LAST_SESSION = 'qz-sim';

let standIn: Account | null = null;
let ofDiary: Account | null = null;

/** Another tab that trades meanwhile knows of this change, or else its whole account would take the place of this one. */
const writeAtOnce = (): void => void saveChange();

/** Ask at every use: a restored or a merged diary brings another record. */
export function demo(): Account {
  const settings = engine.get()?.settings;
  if (!settings) return (standIn ??= new Account(blank(START), undefined, 'demo', knownPrice));
  standIn = null;
  if (!ofDiary || ofDiary.d !== settings.paper) {
    ofDiary = new Account(repaired(settings.paper), writeAtOnce, 'demo', knownPrice);
    settings.paper = ofDiary.d;
  }
  return ofDiary;
}

/** The deposit (`dep`), leverage and margin mode of this device's last session. */
export function simSettings(): Record<string, unknown> {
  const stored = store.loadAux(LAST_SESSION);
  return recordOr(stored);
}

function remember(account: Account): void {
  const { start } = account.d;
  const deposit = account.funded() && start > 0 && { dep: start };
  store.saveAux(LAST_SESSION, { ...simSettings(), ...deposit, lev: account.lev(), mode: account.mode() });
}

/** A replay's account, which lives in memory only. Without a deposit given, it has that of the last session. */
export function session(start?: number): Account {
  const last = simSettings();
  const record = blank(start === 0 || positive(start) ? start : Number(last['dep']), last);
  if (record.funded) noteMove(record, 'fund', record.start);
  const account: Account = new Account(record, () => remember(account), 'replay', knownPrice);
  return account;
}
