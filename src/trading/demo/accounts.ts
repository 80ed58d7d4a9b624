/** Returns the demo account, which is stored in the diary, and creates the accounts of replays. */
import { saveDiaryNow } from '../../app/save';
import { engine } from '../../diary/engine';
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import { PaperAccount } from '../account/account';
import { createPaperRecord, addDepositOrWithdrawalToHistory, isPositiveNumber } from '../account/record';
import { repairPaperRecord } from '../account/repair';
import { getLiveOrStoredPositionPrice } from './last-price';

/** The deposit in dollars of the temporary account that is used while no diary is open. */
export const TEMPORARY_ACCOUNT_DEPOSIT = 100_000;
const LAST_REPLAY_RECORD = 'qz-sim';

let temporaryAccount: PaperAccount | null = null;
let diaryAccount: PaperAccount | null = null;

/**
 * Saves the diary immediately after a change of the demo account. Otherwise another tab that doesn't know of a new
 * trade yet could save the diary without it.
 */
const saveDiaryImmediately = (): void => void saveDiaryNow();

/**
 * Returns the demo account of the open diary, or a temporary one while no diary is open. Call this each time instead of
 * keeping the result, because a restored or merged diary has another account record.
 */
export function getDemoAccount(): PaperAccount {
  const settings = engine.get()?.settings;
  if (!settings)
    return (temporaryAccount ??= new PaperAccount(
      createPaperRecord(TEMPORARY_ACCOUNT_DEPOSIT),
      undefined,
      'demo',
      getLiveOrStoredPositionPrice,
    ));
  temporaryAccount = null;
  if (!diaryAccount || diaryAccount.d !== settings.paper) {
    diaryAccount = new PaperAccount(
      repairPaperRecord(settings.paper),
      saveDiaryImmediately,
      'demo',
      getLiveOrStoredPositionPrice,
    );
    settings.paper = diaryAccount.d;
  }
  return diaryAccount;
}

/**
 * Returns the deposit (`dep`), leverage and margin mode of the last replay on this device. The record is empty if there
 * was no replay yet.
 */
export function readLastReplaySettings(): Record<string, unknown> {
  const stored = store.loadAux(LAST_REPLAY_RECORD);
  return recordOrEmpty(stored);
}

function saveReplaySettings(account: PaperAccount): void {
  const dep = account.getDeposit();
  const deposit = account.funded() && dep > 0 && { dep };
  store.saveAux(LAST_REPLAY_RECORD, {
    ...readLastReplaySettings(),
    ...deposit,
    lev: account.lev(),
    mode: account.mode(),
  });
}

/**
 * Creates an account for a replay. The account isn't stored. If no `deposit` is given, the account gets the deposit of
 * the last replay.
 */
export function createReplayAccount(deposit?: number): PaperAccount {
  const lastSettings = readLastReplaySettings();
  const record = createPaperRecord(
    deposit === 0 || isPositiveNumber(deposit) ? deposit : Number(lastSettings['dep']),
    lastSettings,
  );
  if (record.funded) addDepositOrWithdrawalToHistory(record, 'fund', record.start);
  const account: PaperAccount = new PaperAccount(
    record,
    () => saveReplaySettings(account),
    'replay',
    getLiveOrStoredPositionPrice,
  );
  return account;
}
