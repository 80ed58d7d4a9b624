/**
 * Checks the alert rules of all accounts against current prices. Alerts that fired are stored for a week, so that
 * devices can fetch them.
 */
import { MINUTE, WEEK } from '../../src/foundation/time/durations';
import type { Database } from '../database';
import { createEventLoopYielder } from '../database/event-loop-yielder';
import { type StatementCache, createStatementCache, runWithoutWaitingForDisk } from '../database/statement-cache';
import {
  MAX_WINDOW_MINUTES,
  type PriceWindow,
  canAlertRuleFire,
  type AlertText,
  evaluateAlertRule,
  type ServerAlertRule,
} from './rules';

const EVENTS_PER_PAGE = 200;
/**
 * How many rules are checked in one step. A popular coin can have many thousands of rules, and the server handles other
 * requests between the steps.
 */
const RULES_PER_STEP = 200;
/**
 * How many fired alerts are stored per account. Older ones are deleted, so that rules that fire constantly can't fill
 * the disk.
 */
const MAX_EVENTS_PER_ACCOUNT = 500;

/** Loads an exchange's trading pairs with their current prices. Rejects if the exchange doesn't respond. */
export type LoadPrices = () => Promise<readonly { sym: string; p: number | null }[]>;

interface StoredRule {
  rowid: number;
  account: string;
  rule: string;
  firedAt: number | null;
  held: number;
}

interface MinutePrices {
  t: number;
  low: number;
  high: number;
}

export class AlertChecker {
  private readonly sql: StatementCache;
  /**
   * The lowest and highest price of each minute of the last day, for each symbol that has alert rules. The prices are
   * kept only in memory, so after a restart of the server they begin anew.
   */
  private minutesBySymbol = new Map<string, MinutePrices[]>();

  constructor(
    private readonly db: Database,
    private readonly loadPrices: LoadPrices,
  ) {
    this.sql = createStatementCache(db);
  }

  /** Replaces the rules of an account. An unchanged rule keeps the time at which it last fired. */
  replaceRules(account: string, rules: readonly ServerAlertRule[]): void {
    const texts = rules.map((rule) => JSON.stringify(rule));
    this.db.transaction(() => {
      const deleteOld = 'DELETE FROM alert_rules WHERE account = ? AND rule NOT IN (SELECT value FROM json_each(?))';
      this.sql(deleteOld).run(account, JSON.stringify(texts));
      const add = this.sql('INSERT OR IGNORE INTO alert_rules (account, id, sym, rule) VALUES (?, ?, ?, ?)');
      for (const [place, { id, sym }] of rules.entries()) add.run(account, id, sym, texts[place]);
    })();
  }

  /**
   * Returns fired alerts after the id `since`, the oldest first. `last` is the id with which the next request
   * continues.
   */
  listEvents(account: string, since: number) {
    const items = this.sql<AlertText & { id: number; rule: string; t: number }>(
      'SELECT id, rule, t, title, body FROM alert_events WHERE account = ? AND id > ? ORDER BY id LIMIT ?',
    ).all(account, since, EVENTS_PER_PAGE);
    return { items, last: items.at(-1)?.id ?? since };
  }

  /** Checks all rules, except those of symbols without a current price. */
  async checkAll(): Promise<void> {
    const symbols = this.sql<{ sym: string }>('SELECT DISTINCT sym FROM alert_rules').all();
    this.minutesBySymbol = new Map(symbols.map(({ sym }) => [sym, this.minutesBySymbol.get(sym) ?? []]));
    if (symbols.length === 0) return;
    const yieldToOthers = createEventLoopYielder();
    for (const { sym, p } of await this.loadPrices().catch(() => [])) {
      const minutes = this.minutesBySymbol.get(sym);
      if (!minutes || !p || p < 0) continue;
      const priceWindow = addPriceToMinute(minutes, p);
      for (let last: number | undefined = 0; last !== undefined; await yieldToOthers()) {
        const after: number = last;
        const check = this.db.transaction(() => this.checkNextRules(sym, priceWindow, after));
        last = runWithoutWaitingForDisk(this.db, check);
      }
    }
  }

  deleteOldEvents(): void {
    this.sql('DELETE FROM alert_events WHERE t < ?').run(Date.now() - WEEK);
  }

  /**
   * Checks the next rules of a symbol, beginning after the row id `after`. Returns the row id after which to continue,
   * or undefined if no rules are left.
   */
  private checkNextRules(sym: string, priceWindow: PriceWindow, after: number): number | undefined {
    const now = Date.now();
    const rows = this.sql<StoredRule>(
      `SELECT rowid, account, rule, fired_at AS firedAt, held FROM alert_rules
       WHERE sym = ? AND rowid > ? ORDER BY rowid LIMIT ${RULES_PER_STEP}`,
    ).all(sym, after);
    const updateRule = this.sql('UPDATE alert_rules SET fired_at = ?, held = ? WHERE rowid = ?');
    const addEvent = this.sql('INSERT INTO alert_events (account, rule, t, title, body) VALUES (?, ?, ?, ?, ?)');
    const newest = 'SELECT id FROM alert_events WHERE account = @account ORDER BY id DESC LIMIT 1 OFFSET @kept';
    const deleteOld = this.sql(`DELETE FROM alert_events WHERE account = @account AND id <= (${newest})`);
    for (const { rowid, account, rule: text, firedAt, held } of rows) {
      const rule = JSON.parse(text) as ServerAlertRule;
      const alertText = evaluateAlertRule(rule, priceWindow);
      if (alertText && canAlertRuleFire(rule, firedAt, held === 1)) {
        addEvent.run(account, rule.id, now, alertText.title, alertText.body);
        deleteOld.run({ account, kept: MAX_EVENTS_PER_ACCOUNT });
        updateRule.run(now, 1, rowid);
      } else if (!alertText && held) updateRule.run(firedAt, 0, rowid);
    }
    return rows[RULES_PER_STEP - 1]?.rowid;
  }
}

/**
 * Updates the lowest and highest price of the current minute. Returns the current price, and a function that finds the
 * price range of the last minutes.
 */
function addPriceToMinute(minutes: MinutePrices[], price: number): PriceWindow {
  const t = Math.floor(Date.now() / MINUTE);
  const last = minutes.at(-1);
  if (last?.t === t) Object.assign(last, { low: Math.min(last.low, price), high: Math.max(last.high, price) });
  else if (minutes.push({ t, low: price, high: price }) > MAX_WINDOW_MINUTES + 1) minutes.shift();

  const ranges = new Map<number, { low: number; high: number }>();
  const range = (window: number) => {
    const known = ranges.get(window);
    if (known) return known;
    const recentMinutes = minutes.filter((minute) => minute.t >= t - window && minute.t <= t);
    const found = {
      low: Math.min(...recentMinutes.map(({ low }) => low)),
      high: Math.max(...recentMinutes.map(({ high }) => high)),
    };
    ranges.set(window, found);
    return found;
  };
  return { price, range };
}
