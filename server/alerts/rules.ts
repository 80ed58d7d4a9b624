/**
 * The alert rules that the server checks, and the conditions under which they fire. The native app can show these
 * alerts even while it isn't open.
 */
import { type Static, Type } from 'typebox';
import { isOlderThan } from '../../src/foundation/time/age';
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import { pickKnownFields } from '../requests/kit/body';

/** The minimum number of minutes between two alerts of a rule for price jumps. */
const MIN_COOLDOWN_MINUTES = 15;
export const MAX_WINDOW_MINUTES = 1440;

const SHARED_FIELDS = {
  id: Type.String({ minLength: 1, maxLength: 128 }),
  sym: Type.String({ pattern: '^[A-Z0-9()]{2,25}$' }),
  value: Type.Number({ exclusiveMinimum: 0 }),
  repeat: Type.Enum(['once', 'each', 'day']),
};

const PriceRule = Type.Object({ ...SHARED_FIELDS, type: Type.Literal('price'), cond: Type.Enum(['above', 'below']) });
const JumpRule = Type.Object({
  ...SHARED_FIELDS,
  type: Type.Literal('jump'),
  window: Type.Number({ minimum: 1, maximum: MAX_WINDOW_MINUTES }),
  dir: Type.Enum(['up', 'down', 'any']),
});
export const ServerAlertRule = Type.Union([PriceRule, JumpRule]);
export type ServerAlertRule = Static<typeof ServerAlertRule>;

export function removeDeviceOnlyFields(rule: ServerAlertRule): ServerAlertRule {
  return rule.type === 'price' ? pickKnownFields(PriceRule, rule) : pickKnownFields(JumpRule, rule);
}

export interface PriceWindow {
  price: number;
  /** Returns the lowest and highest price of the current minute and the `minutes` minutes before it. */
  range(minutes: number): { low: number; high: number };
}

/** The text of an alert. It only contains numbers and symbols, so it needs no translation. */
export interface AlertText {
  title: string;
  body: string;
}

/** Returns the text of the alert; null if the rule's condition isn't met. */
export function evaluateAlertRule(rule: ServerAlertRule, { price, range }: PriceWindow): AlertText | null {
  const body = `${price} $`;
  if (rule.type === 'price') {
    const [isMet, sign] = rule.cond === 'above' ? [price >= rule.value, '≥'] : [price <= rule.value, '≤'];
    return isMet ? { title: `${rule.sym} ${sign} ${rule.value} $`, body } : null;
  }
  const { low, high } = range(rule.window);
  const rise = rule.dir === 'down' ? 0 : 100 * (price / low - 1);
  const fall = rule.dir === 'up' ? 0 : 100 * (1 - price / high);
  const move = Math.max(rise, fall);
  return move >= rule.value ? { title: `${rule.sym} ${rise > fall ? '▲' : '▼'} ${move.toFixed(2)}%`, body } : null;
}

/**
 * Whether a rule whose condition is met may fire now. `hasBeenMetSinceFiring` means that the condition has been met
 * without interruption since the rule last fired.
 */
export function canAlertRuleFire(
  rule: ServerAlertRule,
  lastFiredAt: number | null,
  hasBeenMetSinceFiring: boolean,
): boolean {
  if (lastFiredAt === null) return true;
  if (rule.repeat === 'once') return false;
  if (rule.repeat === 'day') return isOlderThan(lastFiredAt, DAY + MINUTE);
  // A "jump" rule pauses for at least one minute longer than its time window, so that the price movement that caused
  // the previous alert is no longer within the window.
  return rule.type === 'jump'
    ? isOlderThan(lastFiredAt, (Math.max(MIN_COOLDOWN_MINUTES, rule.window) + 1) * MINUTE)
    : !hasBeenMetSinceFiring;
}
