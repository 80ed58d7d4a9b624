/** From the choice of a file to the word that the data are back. */
import { pf } from '../../app/pf';
import { T } from '../../foundation/i18n';
import { sum } from '../../foundation/lists';
import { DiaryNotSavedError } from '../../foundation/storage/diary-not-saved-error';
import { store } from '../../foundation/store';
import { MAX_ENTRY_BYTES, createTooLargeError } from '../zip/import-budget';
import { applyBackup } from './apply';
import { type ValidatedBackup, validateBackupInSteps } from './validate-backup';
import { parseJsonInSteps } from './parse-json-in-steps';
import { notifyOutcome } from './notify-outcome';
import { runInTimeSlices } from '../../foundation/time/time-slicing';
import { waitForPaint } from '../../foundation/time/waiting';
import { loading } from '../../foundation/ui/loading-overlay';
import { toast } from '../../foundation/ui/toasts';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { errorMessage } from '../../foundation/helpers';
import { isoDate } from '../../foundation/time/days';
import { fmtDate } from '../../foundation/time/date-text';
import { isRecord } from '../../foundation/type-guards';

/** Bytes that aren't UTF-8 would come back as names and notes full of replacement signs. */
async function parsed(bytes: Uint8Array): Promise<unknown> {
  if (bytes.length > MAX_ENTRY_BYTES) throw createTooLargeError();
  try {
    return await runInTimeSlices(parseJsonInSteps(bytes));
  } catch (cause) {
    throw new Error(T('Файл не похож на резервную копию'), { cause });
  }
}

function madeOn(given: unknown): string {
  const at = isRecord(given) ? given['exportedAt'] : null;
  const moment = typeof at === 'string' && /^\d{4}-/.test(at) ? Date.parse(at) : NaN;
  return Number.isNaN(moment) ? '—' : fmtDate(isoDate(new Date(moment)));
}

/** A sum's own file holds next to nothing: its days and operations are those of its members. */
function contents({ db, others }: ValidatedBackup): { n: number; o: number } {
  const members = others.flatMap((one) => (one.db && db.sum?.members.some((id) => id === one.id) ? one.db : []));
  const docs = [db, ...members];
  return {
    n: new Set(docs.flatMap(({ days }) => days.map(({ d }) => d))).size,
    o: sum(docs, ({ ops }) => ops?.length),
  };
}

function question(given: unknown, copy: ValidatedBackup): string {
  const { others } = copy;
  const figures = { d: madeOn(given), ...contents(copy) };
  const more = others.filter((one) => one.db).length;
  const replaced = others.length === 0 && pf.count() > 1 && pf.entry(pf.current());
  const sentences = [
    T('Текущие данные будут заменены копией от {d} ({n} дней, {o} операций).', figures),
    more > 0 && T('В копии ещё портфели: {n} — они тоже восстановятся.', { n: more }),
    replaced && T('Будет заменён открытый портфель «{n}».', { n: T(replaced.name) }),
  ];
  return sentences.filter(Boolean).join(' ');
}

/** Asks anew when another portfolio has opened meanwhile: the yes was given for the one before. */
async function agreed(given: unknown, copy: ValidatedBackup): Promise<boolean> {
  const open = pf.current();
  const yes = await askToConfirm(T('Восстановить данные?'), question(given, copy), T('Восстановить'));
  return yes && (pf.current() === open || agreed(given, copy));
}

/** A copy of many portfolios takes seconds: the person sees that it is at work. */
async function veiled<Result>(text: string, work: () => Promise<Result>): Promise<Result> {
  loading(true, text);
  try {
    await waitForPaint();
    return await work();
  } finally {
    loading(false);
  }
}

export async function restoreBackup(): Promise<void> {
  try {
    const [file] = await store.openFiles('.json,application/json', false);
    if (!file) return;
    const { given, copy } = await veiled(T('Читаем копию…'), async () => {
      const read = await parsed(file.bytes);
      return { given: read, copy: await runInTimeSlices(validateBackupInSteps(read)) };
    });
    if (!(await agreed(given, copy))) return;
    await veiled(T('Восстанавливаем данные…'), () => applyBackup(given, { checked: copy }));
    const damaged = copy.others.filter(({ db }) => !db);
    notifyOutcome(damaged, T('Данные восстановлены'), (n) =>
      T('Данные восстановлены не полностью. В копии повреждены портфели: {n}', { n }),
    );
  } catch (error) {
    if (!(error instanceof DiaryNotSavedError)) toast(errorMessage(error), 'err');
  }
}
