/** Whose the accounts are: the demo account is the diary's, a session's is its replay's. */
import { saveImmediately } from '../../app/save';
import { engine } from '../../diary/engine';
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import { Account } from '../account/account';
import { createPaperRecord, recordMoneyMove, isPositiveNumber } from '../account/record';
import { repairPaperRecord } from '../account/repair';
import { getLastKnownPrice } from './last-price';

/** The dollars of the account that stands in while no diary is open. */
export const START = 100_000;
const LAST_SESSION = 'qz-sim';

let standIn: Account | null = null;
let ofDiary: Account | null = null;

/** Another tab that trades meanwhile knows of this change, or else its whole account would take the place of this one. */
const writeAtOnce = (): void => void saveImmediately();

/** Ask at every use: a restored or a merged diary brings another record. */
export function demo(): Account {
  const settings = engine.get()?.settings;
  if (!settings) return (standIn ??= new Account(createPaperRecord(START), undefined, 'demo', getLastKnownPrice));
  standIn = null;
  if (!ofDiary || ofDiary.d !== settings.paper) {
    ofDiary = new Account(repairPaperRecord(settings.paper), writeAtOnce, 'demo', getLastKnownPrice);
    settings.paper = ofDiary.d;
  }
  return ofDiary;
}

/** The deposit (`dep`), leverage and margin mode of this device's last session. */
export function simSettings(): Record<string, unknown> {
  const stored = store.loadAux(LAST_SESSION);
  return recordOrEmpty(stored);
}

function remember(account: Account): void {
  const { start } = account.d;
  const deposit = account.funded() && start > 0 && { dep: start };
  store.saveAux(LAST_SESSION, { ...simSettings(), ...deposit, lev: account.lev(), mode: account.mode() });
}

/** A replay's account, which lives in memory only. Without a deposit given, it has that of the last session. */
export function session(start?: number): Account {
  const last = simSettings();
  const record = createPaperRecord(start === 0 || isPositiveNumber(start) ? start : Number(last['dep']), last);
  if (record.funded) recordMoneyMove(record, 'fund', record.start);
  const account: Account = new Account(record, () => remember(account), 'replay', getLastKnownPrice);
  return account;
}
