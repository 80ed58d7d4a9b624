/**
 * Stores which exchange API keys are connected on the devices of an account, with their permissions and last
 * synchronisation. The keys themselves aren't stored, only a fingerprint of each.
 */
import { type Static, Type } from 'typebox';
import type { Database } from '../database';

const TimeField = Type.Optional(Type.Number({ minimum: 0, maximum: 8.64e15 }));

export const ExchangeKeyReportId = Type.String({ pattern: '^[0-9a-f]{8}-[0-9a-f]{16}$' });

export const ExchangeKeyReport = Type.Object({
  id: ExchangeKeyReportId,
  ex: Type.String({ pattern: '^[a-z0-9_.-]{2,24}$' }),
  fp: Type.String({ pattern: '^[0-9a-f]{10}$' }),
  perms: Type.Array(Type.Enum(['read', 'trade']), { maxItems: 2 }),
  since: TimeField,
  kind: Type.Optional(Type.Literal('spot')),
  lastSync: TimeField,
  lastOk: TimeField,
  err: Type.Optional(Type.String({ pattern: '^[A-Za-z0-9_.:-]{1,40}$' })),
});
export type ExchangeKeyReport = Static<typeof ExchangeKeyReport>;

/**
 * How many reports are stored per account, apart from those of revoked connections. The oldest ones are deleted first,
 * because they may be from lost devices, which never report that their keys are gone.
 */
const MAX_REPORTS_PER_ACCOUNT = 200;

export class ExchangeKeyReportStore {
  constructor(private readonly db: Database) {}

  /**
   * Replaces the reports of one device. Returns the revoked connections, which stay stored until the device confirms
   * that it has deleted their keys.
   */
  replaceDeviceReports(account: string, scope: string, reports: readonly ExchangeKeyReport[]): { id: string }[] {
    const { db } = this;
    return db.transaction(() => {
      db.prepare('DELETE FROM api_links WHERE account = ? AND scope = ? AND NOT revoked').run(account, scope);
      const add = db.prepare('INSERT OR IGNORE INTO api_links (account, id, scope, report, at) VALUES (?, ?, ?, ?, ?)');
      for (const report of reports) add.run(account, report.id, scope, JSON.stringify(report), Date.now());
      db.prepare(
        `DELETE FROM api_links WHERE rowid IN
           (SELECT rowid FROM api_links WHERE account = ? AND NOT revoked ORDER BY at DESC LIMIT -1 OFFSET ?)`,
      ).run(account, MAX_REPORTS_PER_ACCOUNT);
      return db
        .prepare<[string, string], { id: string }>(
          'SELECT id FROM api_links WHERE account = ? AND scope = ? AND revoked',
        )
        .all(account, scope);
    })();
  }

  /** Deletes the reports on revoked exchange keys. Called after the device has deleted the keys themselves. */
  confirmRemoved(account: string, ids: readonly string[]): void {
    const remove = this.db.prepare('DELETE FROM api_links WHERE account = ? AND id = ? AND revoked');
    for (const id of ids) remove.run(account, id);
  }

  listByAccount(account: string): (ExchangeKeyReport & { at: number; revoked: boolean })[] {
    return this.db
      .prepare<[string], { report: string; at: number; revoked: number }>(
        'SELECT report, at, revoked FROM api_links WHERE account = ? ORDER BY id',
      )
      .all(account)
      .map(({ report, at, revoked }) => ({ ...(JSON.parse(report) as ExchangeKeyReport), at, revoked: revoked === 1 }));
  }

  /**
   * Marks a connection as revoked, so that its device deletes the key. Returns false if the account doesn't have the
   * connection.
   */
  revoke(account: string, id: string): boolean {
    return (
      this.db.prepare('UPDATE api_links SET revoked = 1 WHERE account = ? AND id = ?').run(account, id).changes > 0
    );
  }
}
