/**
 * Treats the demo trading account as one value when diaries are merged, because its cash, positions and fills must
 * match. If two tabs change the account at the same time, all tabs use the later change.
 */
import { isOlderThan } from '../../time/age';
import { MINUTE } from '../../time/durations';
import type { DocumentPatch } from '../patch';

type Entries = Extract<DocumentPatch, { entries: unknown }>['entries'];

const ACCOUNT_SETTING = 'paper';

function getEntries(patch: DocumentPatch | null | undefined): Entries {
  return patch && 'entries' in patch ? patch.entries : [];
}

function getSettingsEntries(patch: DocumentPatch | null): Entries {
  return getEntries(getEntries(patch).find(([name]) => name === 'settings')?.[1]);
}

/** If the patch changes a part of the demo account, replaces that part by the whole account from `settings`. */
export function includeWholeDemoAccountIfChanged(
  patch: DocumentPatch | null,
  settings: { [ACCOUNT_SETTING]?: unknown },
): void {
  const entry = getSettingsEntries(patch).find(([name]) => name === ACCOUNT_SETTING);
  if (entry?.[1]) entry[1] = { to: settings[ACCOUNT_SETTING] };
}

/**
 * Tracks which change note the open diary's demo account comes from, so that an older note that arrives within a minute
 * can't replace the account.
 */
export class OutdatedDemoAccountFilter {
  private newest: { key: string; at: number } | null = null;

  /**
   * Removes the demo account from `patch` if this tab has applied or written a newer version of the account less than a
   * minute ago. After a minute the account in `patch` is accepted, because it may only seem older after the device's
   * clock was set back.
   */
  removeOutdatedAccount(key: string, patch: DocumentPatch): void {
    const settings = getSettingsEntries(patch);
    const at = settings.findIndex(([name]) => name === ACCOUNT_SETTING);
    if (at < 0) return;
    // Notes are ordered by their time, which isn't reliable for a while after the clock was set back.
    if (this.newest && key < this.newest.key && !isOlderThan(this.newest.at, MINUTE)) settings.splice(at, 1);
    else this.newest = { key, at: Date.now() };
  }

  recordOwnChange(key: string, patch: DocumentPatch): void {
    if (getSettingsEntries(patch).some(([name]) => name === ACCOUNT_SETTING)) this.newest = { key, at: Date.now() };
  }
}
