/** Reads the portfolio history that a special build for one user can include. The ordinary build includes none. */
import type { ImportResult } from '../../diary/opening/import';
import { getLocalItem, setLocalItem } from '../../foundation/storage/local-storage';
import { native } from '../../foundation/native';

const FLAG = 'preload.flag';
const FLAG_KEY = 'qz-preload';

/**
 * Reads the portfolio history that is included in the build. Returns null if the build includes none. Throws if the
 * file couldn't be read.
 */
export async function readBundledPortfolioHistory(): Promise<ImportResult | null> {
  const answer = await fetch('data/preload.json', { cache: 'no-store', signal: AbortSignal.timeout(8000) });
  if (answer.status === 404) return null;
  if (!answer.ok) throw new Error(`shipped history: HTTP ${answer.status}`);
  const result = JSON.parse(await answer.text()) as Partial<ImportResult> | null;
  return Array.isArray(result?.days) && result.days.length > 0 ? { assets: [], ...result, days: result.days } : null;
}

/**
 * Reads the portfolio history that is included in the build. Returns null if there is none or if the file couldn't be
 * read.
 */
export async function tryReadBundledPortfolioHistory(): Promise<ImportResult | null> {
  try {
    return await readBundledPortfolioHistory();
  } catch {
    return null;
  }
}

export function isBundledPortfolioHistoryImported(): boolean {
  return (native.available ? native.sync('readFile', FLAG) : getLocalItem(FLAG_KEY)) === '1';
}

export function markBundledPortfolioHistoryImported(): void {
  if (native.available) native.sync('writeFile', FLAG, '1');
  else setLocalItem(FLAG_KEY, '1');
}
