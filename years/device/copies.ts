/** What a diary's figures may be made of anew: the journal, and a file with a copy of everything. */
import { backupObject } from '../../src/account/cloud/backup-object';
import { engine } from '../../src/diary/engine';
import { applyBackup } from '../../src/excel/backup/apply';

/**
 * Of every closed day, by its name: worth, also that of each category, money brought in and income in each money. Of the last
 * one also what each category is meant to have.
 */
export function closedFigures(): Map<string, number> {
  const last = engine.lastClosed()?.d ?? 'yyyy-mm-dd';
  const plans = engine.get()?.categories.map(({ name, plan }) => [`${last} plan for ${name}`, plan || 0] as const);
  const all = engine.views().flatMap((view) => {
    const { d, usd, rub, btc, flow, ret, cats } = view;
    const [income, roubles] = ['USD', 'RUB'].map((cur) => engine.pnlIn(view, cur));
    const worths = Object.entries(cats ?? {}).map(([name, worth]) => [`worth of ${name}`, worth] as const);
    return [...Object.entries({ usd, rub, btc, flow, ret, income, roubles }), ...worths].map(
      ([name, figure]) => [`${d} ${name}`, figure ?? NaN] as const,
    );
  });
  return new Map([...all, ...(plans ?? [])]);
}

export function rebuild(): void {
  engine.rebuild();
}

export function backupFile(): string {
  return JSON.stringify(backupObject());
}

export async function restore(file: string): Promise<void> {
  await applyBackup(JSON.parse(file));
}
