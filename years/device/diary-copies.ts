/** Lists the figures of the open diary, and rebuilds, backs up and restores the diary. */
import { createBackup } from '../../src/account/cloud/backup-object';
import { engine } from '../../src/diary/engine';
import { applyBackup } from '../../src/excel/backup/apply';

/**
 * Returns the figures of all closed days by names such as "2026-03-01 usd": the value in total and by category, the
 * inflow, the return and the income. The last closed day also has the target share of each category.
 */
export function listClosedDayFigures(): Map<string, number> {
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

export function rebuildDiary(): void {
  engine.rebuild();
}

export function createBackupFile(): string {
  return JSON.stringify(createBackup());
}

export async function restoreBackup(file: string): Promise<void> {
  await applyBackup(JSON.parse(file));
}
