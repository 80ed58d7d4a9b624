/** Replaces the diary with a backup, which comes from a file or from the account's copy on the server. */
import { resetSignedOutAccountSyncState } from '../../account/client/account-record';
import { diarySynchroniser } from '../../account/cloud/live-sync';
import { app } from '../../app/app';
import { hasCurrentClosingRules, removeClosingRulesVersion } from '../../diary/days/merge-day-records';
import { updateDayRecords } from '../../diary/document/update-day-records';
import { engine } from '../../diary/engine';
import { introduceNewThemes } from '../../app/appearance/new-themes';
import { pf } from '../../app/pf';
import { runWhenTabBecomesLeader } from '../../diary/portfolios/switch-portfolio';
import type { DiaryBackup } from '../../diary/registry/read-backup';
import type { DayRecord, Diary } from '../../diary/types';
import { i18n, T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { store } from '../../foundation/store';
import { runSynchronously, runInTimeSlices } from '../../foundation/time/time-slicing';
import { waitAtMost } from '../../foundation/time/waiting';
import { recordOrEmpty } from '../../foundation/type-guards';
import { type ValidatedBackup, validateBackup } from './validate-backup';
import { adaptBackupToOpenPortfolio } from './adapt-to-open-portfolio';

export interface ApplyBackupOptions {
  /** Returns false when the restore should stop, for example because the user has signed out. */
  guard?: () => boolean;
  /**
   * The backup is the account's copy on the server, with all portfolios. Portfolios of this device that the backup
   * doesn't contain are removed.
   */
  cloud?: boolean;
  /** The backup was received in the background while the user works, so the open portfolio and the page stay. */
  live?: boolean;
  /**
   * The result of an earlier `validateBackup`, so that the backup isn't validated again. If this is given, the restore
   * pauses regularly to keep the page responsive behind the loading screen.
   */
  checked?: ValidatedBackup;
}

/** How long to wait for the texts of a language that this device hasn't loaded yet. */
const LANGUAGE_TIMEOUT_MS = 5000;

const SHELL_SETTINGS = ['skin', 'theme', 'lang', 'uiScale', 'useCats'] as const;

function serializeShellSettings(): string {
  return JSON.stringify(SHELL_SETTINGS.map((key) => engine.get()?.settings[key]));
}

function selectRestoredPortfolios({ db, others }: ValidatedBackup, cloud: boolean): DiaryBackup {
  if (!cloud && others.length === 0) return { db: adaptBackupToOpenPortfolio(db, engine.get()) };
  // A damaged portfolio stays in the list without data, so the device keeps its own copy of the portfolio.
  return { db, portfolios: others.map((one) => ({ ...one, db: one.db ?? {} })) };
}

/**
 * Marks the backup's past days, so that their share prices and exchange rates are looked up again. Days that have the
 * current version of the closing rules are skipped. `hasRulesVersion` is false for backups of early app versions. In
 * these, a day may state the current version although it contains figures from older rules, so all days are marked.
 */
function markDaysForRecheck({ db, others }: ValidatedBackup, hasRulesVersion: boolean): void {
  const markForRecheck = (day: DayRecord): DayRecord =>
    hasRulesVersion && hasCurrentClosingRules(day) ? day : removeClosingRulesVersion(day);
  for (const doc of [db, ...others.map((one) => one.db)]) updateDayRecords(doc?.days ?? [], markForRecheck);
}

/**
 * Adds the portfolio history that is included in this build of the app, if there is any. This completes a diary in the
 * oldest format.
 */
async function addShippedHistory(doc: Diary, guard: () => boolean): Promise<void> {
  const shipped = await app.checkPreload();
  if (!shipped || !guard() || engine.get() !== doc) return;
  engine.applyImport(shipped);
  app.save();
}

/** Adds settings that older backups lack or store in another place. */
function addMissingSettings(): void {
  introduceNewThemes();
  app.quoteList();
  app.syncSources();
}

/**
 * Shows the restored diary, which is already stored. Waits for the texts of its language, so that the messages that
 * follow are in this language.
 */
async function showRestoredDiary(withShell: boolean): Promise<void> {
  app.forgetLive();
  app.applySettings();
  if (withShell) app.renderShell();
  app.followChange();
  await waitAtMost(LANGUAGE_TIMEOUT_MS, i18n.load(i18n.lang));
}

/**
 * Restores a backup, and returns true when it is stored and shown. `guard` tells whether the caller still wants the
 * backup. If `guard` returns false before the start, nothing is changed and the result is false. If it returns false at
 * the end, the result is also false, but the backup is already stored and shown. Throws when the data is no backup or
 * can't be stored.
 */
export async function applyBackup(
  backupData: unknown,
  { guard = () => true, cloud = false, live = false, checked }: ApplyBackupOptions = {},
): Promise<boolean> {
  if (!store.leads()) await new Promise<void>(runWhenTabBecomesLeader);
  if (!guard()) return false;
  const backup = checked ?? validateBackup(backupData);
  // A backup received in the background is refused if one of its portfolios is damaged. If this device has no copy of
  // the portfolio, the user wouldn't notice that it is missing, and the next upload would delete it on every device.
  if (live && backup.others.some(({ db }) => !db)) throw new Error(T('Неверный формат резервной копии'));
  // For the account's copy, the synchronisation has already stored this device's diary. A file is also restored if
  // there is no space for the copy, because a smaller diary may be the way out of a full storage.
  if (!cloud) await diarySynchroniser.saveRecoveryCopy().catch(() => {});
  // For a backup received in the background, the synchronisation has already marked the new days.
  if (!live) markDaysForRecheck(backup, Boolean(recordOrEmpty(backupData)['closes']));
  const options = { replace: cloud, preserveCurrent: live, complete: addMissingSettings };
  const preparing = pf.preparing(selectRestoredPortfolios(backup, cloud), options);
  const prepared = checked ? await runInTimeSlices(preparing) : runSynchronously(preparing);
  const before = { shell: serializeShellSettings(), portfolio: pf.current(), doc: engine.get() };
  if (!cloud) resetSignedOutAccountSyncState();
  const restoring = pf.restorePrepared(prepared, options);
  // The restored diary is already open while it is being written. The live prices of the previous diary are removed at
  // once, because the same ids may refer to other assets in the restored one.
  if (engine.get() !== before.doc) app.forgetLive();
  const doc = await restoring;
  let shown: Promise<void>;
  try {
    if (doc.needsReimport) await addShippedHistory(doc, guard);
  } finally {
    shown = showRestoredDiary(!live || serializeShellSettings() !== before.shell);
    if (!live || pf.current() !== before.portfolio) emit('portfolio:changed', pf.current());
    if (!live) app.go('overview');
  }
  await shown;
  return guard();
}
