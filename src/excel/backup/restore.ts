/** Restores the diary from a backup file that the user chooses. */
import { pf } from '../../app/pf';
import { saveDiaryLater } from '../../app/save';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import type { EpochMilliseconds } from '../../diary/types';
import { getDeviceSettings, setLastBackup } from '../../foundation/device-settings';
import { T } from '../../foundation/i18n';
import { sum } from '../../foundation/lists';
import { DiaryNotSavedError } from '../../foundation/storage/diary-not-saved-error';
import { store } from '../../foundation/store';
import { MAX_ENTRY_BYTES, createFileTooLargeError } from '../zip/import-budget';
import { applyBackup } from './apply';
import { type ValidatedBackup, validateBackupInSteps } from './validate-backup';
import { parseJsonInSteps } from './parse-json-in-steps';
import { notifyBackupOutcome } from './notify-outcome';
import { runInTimeSlices } from '../../foundation/time/time-slicing';
import { waitForPaint } from '../../foundation/time/waiting';
import { setLoadingOverlay } from '../../foundation/ui/loading-overlay';
import { toast } from '../../foundation/ui/toasts';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { getErrorMessage } from '../../foundation/helpers';
import { getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';
import { isRecord } from '../../foundation/type-guards';

/**
 * Parses the content of a backup file. Throws if the file is too large or isn't valid JSON. Bytes that aren't UTF-8 are
 * refused, too, because names and notes would otherwise be restored with replacement characters.
 */
async function parseBackupFile(bytes: Uint8Array): Promise<unknown> {
  if (bytes.length > MAX_ENTRY_BYTES) throw createFileTooLargeError();
  try {
    return await runInTimeSlices(parseJsonInSteps(bytes));
  } catch (cause) {
    throw new Error(T('Файл не похож на резервную копию'), { cause });
  }
}

/** Returns when the backup was made, or null if the file has no valid date. */
function getBackupTime(backupData: unknown): EpochMilliseconds | null {
  const at = isRecord(backupData) ? backupData['exportedAt'] : null;
  const moment = typeof at === 'string' && /^\d{4}-/.test(at) ? Date.parse(at) : NaN;
  return Number.isNaN(moment) ? null : moment;
}

function formatBackupDate(backupData: unknown): string {
  const moment = getBackupTime(backupData);
  return moment === null ? '—' : formatDate(getDayOfMoment(moment));
}

/**
 * Counts the days and operations of the portfolio that was open when the backup was made. A combined portfolio stores
 * almost nothing itself, so those of its members are counted, too.
 */
function countContents({ db, others }: ValidatedBackup): { n: number; o: number } {
  const members = others.flatMap((one) => (one.db && db.sum?.members.some((id) => id === one.id) ? one.db : []));
  const docs = [db, ...members];
  return {
    n: new Set(docs.flatMap(({ days }) => days.map(({ d }) => d))).size,
    o: sum(docs, ({ ops }) => ops?.length),
  };
}

function describeRestore(backupData: unknown, backup: ValidatedBackup): string {
  const { others } = backup;
  const figures = { d: formatBackupDate(backupData), ...countContents(backup) };
  const more = others.filter((one) => one.db).length;
  const replaced = others.length === 0 && pf.count() > 1 && pf.entry(pf.current());
  const sentences = [
    T('Текущие данные будут заменены копией от {d} ({n} дней, {o} операций).', figures),
    more > 0 && T('В копии ещё портфели: {n} — они тоже восстановятся.', { n: more }),
    replaced && T('Будет заменён открытый портфель «{n}».', { n: T(replaced.name) }),
  ];
  return sentences.filter(Boolean).join(' ');
}

/**
 * Asks the user to confirm the restore. If another portfolio was opened meanwhile, asks again, because a different
 * portfolio would be replaced now.
 */
async function confirmRestore(backupData: unknown, backup: ValidatedBackup): Promise<boolean> {
  const open = pf.current();
  const isConfirmed = await askToConfirm(
    T('Восстановить данные?'),
    describeRestore(backupData, backup),
    T('Восстановить'),
  );
  return isConfirmed && (pf.current() === open || confirmRestore(backupData, backup));
}

/** Remembers when the restored file was saved, unless this device has saved a later one. */
function recordBackupTime(time: EpochMilliseconds | null): void {
  const doc = requireOpenDiary();
  if (!time || time <= (getDeviceSettings(doc).lastBackup ?? 0)) return;
  setLastBackup(doc, time);
  saveDiaryLater();
}

/** Shows the loading screen while the work runs, because a backup of many portfolios takes seconds. */
async function runWithLoadingScreen<Result>(text: string, work: () => Promise<Result>): Promise<Result> {
  setLoadingOverlay(true, text);
  try {
    await waitForPaint();
    return await work();
  } finally {
    setLoadingOverlay(false);
  }
}

export async function restoreBackup(): Promise<void> {
  try {
    const [file] = await store.openFiles('.json,application/json', false);
    if (!file) return;
    const { given: backupData, copy: backup } = await runWithLoadingScreen(T('Читаем копию…'), async () => {
      const read = await parseBackupFile(file.bytes);
      return { given: read, copy: await runInTimeSlices(validateBackupInSteps(read)) };
    });
    if (!(await confirmRestore(backupData, backup))) return;
    await runWithLoadingScreen(T('Восстанавливаем данные…'), () => applyBackup(backupData, { checked: backup }));
    recordBackupTime(getBackupTime(backupData));
    const damaged = backup.others.filter(({ db }) => !db);
    notifyBackupOutcome(damaged, T('Данные восстановлены'), (n) =>
      T('Данные восстановлены не полностью. В копии повреждены портфели: {n}', { n }),
    );
  } catch (error) {
    if (!(error instanceof DiaryNotSavedError)) toast(getErrorMessage(error), 'err');
  }
}
