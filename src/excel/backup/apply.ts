/** A copy takes the place of the diary: one from a file, or one from the account. */
import { app } from '../../app/app';
import { hasCurrentRules, withoutRulesVersion } from '../../diary/days/merge-day-records';
import { updateDayRecords } from '../../diary/document/update-day-records';
import { engine } from '../../diary/engine';
import { announceNewSkins } from '../../app/look/skin-intros';
import { pf } from '../../app/pf';
import { runWhenLeader } from '../../diary/portfolios/switch-portfolio';
import type { Backup } from '../../diary/registry/read-backup';
import type { DayRecord, Diary } from '../../diary/types';
import { i18n, T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { runWithoutPauses, runInTimeSlices } from '../../foundation/time/time-slicing';
import { waitAtMost } from '../../foundation/time/waiting';
import { recordOrEmpty } from '../../foundation/type-guards';
import { type ValidatedBackup, validateBackup } from './validate-backup';
import { adaptToOpenPortfolio } from './adapt-to-open-portfolio';

export interface ApplyBackupOptions {
  /** Whether the copy is still wanted. */
  guard?: () => boolean;
  /** It is the account's whole set of portfolios: those that it lacks go. */
  cloud?: boolean;
  /** It came by itself while the person works: the open portfolio and the screen stay. */
  live?: boolean;
  /** The copy, where it was looked through before. The person waits for it behind a veil, and the page answers meanwhile. */
  checked?: ValidatedBackup;
}

/** The texts of a language that this device hasn't shown yet may come late. */
const LANGUAGE_MS = 5000;

const SHELL_SETTINGS = ['skin', 'theme', 'lang', 'uiScale', 'useCats'] as const;

function shellSettings(): string {
  return JSON.stringify(SHELL_SETTINGS.map((key) => engine.get()?.settings[key]));
}

function toRestore({ db, others }: ValidatedBackup, cloud: boolean): Backup {
  if (!cloud && others.length === 0) return { db: adaptToOpenPortfolio(db, engine.get()) };
  // A damaged one stays listed, without its data: it wasn't deleted, so this device keeps its own.
  return { db, portfolios: others.map((one) => ({ ...one, db: one.db ?? {} })) };
}

/**
 * What an earlier version has closed is looked through anew, whatever was here before. One that didn't say by which rules may also
 * have joined a day of this one with what it knew worse.
 */
function doubtDays({ db, others }: ValidatedBackup, saysRules: boolean): void {
  const doubted = (day: DayRecord): DayRecord => (saysRules && hasCurrentRules(day) ? day : withoutRulesVersion(day));
  for (const doc of [db, ...others.map((one) => one.db)]) updateDayRecords(doc?.days ?? [], doubted);
}

/** The oldest format is made whole by the history that the app carries, if it carries one. */
async function addShippedHistory(doc: Diary, guard: () => boolean): Promise<void> {
  const shipped = await app.checkPreload();
  if (!shipped || !guard() || engine.get() !== doc) return;
  engine.applyImport(shipped);
  app.save();
}

/** Older copies lack some settings, or have them in another place. */
function completeSettings(): void {
  announceNewSkins();
  app.quoteList();
  app.syncSources();
}

/** The copy is on the disk: nothing is written here. What is said afterwards is said in its own language. */
async function show(withShell: boolean): Promise<void> {
  app.forgetLive();
  app.applySettings();
  if (withShell) app.renderShell();
  app.followChange();
  await waitAtMost(LANGUAGE_MS, i18n.load(i18n.lang));
}

/**
 * True when the copy is in place, written and shown. False when the guard said no: at first, and nothing has changed,
 * or afterwards, and the copy is in place and shown all the same. Fails when it is no copy or can't be written.
 */
export async function applyBackup(
  given: unknown,
  { guard = () => true, cloud = false, live = false, checked }: ApplyBackupOptions = {},
): Promise<boolean> {
  if (!store.leads()) await new Promise<void>(runWhenLeader);
  if (!guard()) return false;
  const copy = checked ?? validateBackup(given);
  // Nobody would notice that a portfolio stayed out, and the next upload would take it from every device.
  if (live && copy.others.some(({ db }) => !db)) throw new Error(T('Неверный формат резервной копии'));
  // In what comes by itself the account's client has doubted what is new.
  if (!live) doubtDays(copy, Boolean(recordOrEmpty(given)['closes']));
  const options = { replace: cloud, preserveCurrent: live, complete: completeSettings };
  const preparing = pf.preparing(toRestore(copy, cloud), options);
  const prepared = checked ? await runInTimeSlices(preparing) : runWithoutPauses(preparing);
  const before = { shell: shellSettings(), portfolio: pf.current(), doc: engine.get() };
  if (!cloud) QZ.cloud?.endAgreement();
  const restoring = pf.restorePrepared(prepared, options);
  // The copy is open while it is still being written, and a tick may come meanwhile.
  if (engine.get() !== before.doc) app.forgetLive();
  const doc = await restoring;
  let shown: Promise<void>;
  try {
    if (doc.needsReimport) await addShippedHistory(doc, guard);
  } finally {
    shown = show(!live || shellSettings() !== before.shell);
    if (!live || pf.current() !== before.portfolio) QZ.emit('portfolio:changed', pf.current());
    if (!live) app.go('overview');
  }
  await shown;
  return guard();
}
