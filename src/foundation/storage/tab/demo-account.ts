/**
 * The demo account in a patch of the diary. Its cash, positions and fills are true only together, so it passes
 * from tab to tab whole; of two that were changed in the same instant every tab keeps the one noted last.
 */
import { isOlderThan } from '../../time/age';
import { MINUTE } from '../../time/durations';
import type { Patch } from '../patch';

type Entries = Extract<Patch, { entries: unknown }>['entries'];

const ACCOUNT = 'paper';

function entriesOf(patch: Patch | null | undefined): Entries {
  return patch && 'entries' in patch ? patch.entries : [];
}

function settingsOf(patch: Patch | null): Entries {
  return entriesOf(entriesOf(patch).find(([name]) => name === 'settings')?.[1]);
}

/** Where the patch changes something inside the account, it now brings the whole one of these settings. */
export function includeWholeDemoAccount(patch: Patch | null, settings: { [ACCOUNT]?: unknown }): void {
  const entry = settingsOf(patch).find(([name]) => name === ACCOUNT);
  if (entry?.[1]) entry[1] = { to: settings[ACCOUNT] };
}

/** The note whose account stands in the open diary, and when it came. */
export class LatestDemoAccount {
  private newest: { key: string; at: number } | null = null;

  /** The patch of a note loses its account when that of a later note is here already. */
  keep(key: string, patch: Patch): void {
    const settings = settingsOf(patch);
    const at = settings.findIndex(([name]) => name === ACCOUNT);
    if (at < 0) return;
    // Notes stand in the order of the clock, which says nothing after it was put back.
    if (this.newest && key < this.newest.key && !isOlderThan(this.newest.at, MINUTE)) settings.splice(at, 1);
    else this.newest = { key, at: Date.now() };
  }

  /** This tab has noted a change of its own. */
  noted(key: string, patch: Patch): void {
    if (settingsOf(patch).some(([name]) => name === ACCOUNT)) this.newest = { key, at: Date.now() };
  }
}
