/** The rules that the server checks while a phone sleeps, and when one of them fires. */
import { type Static, Type } from 'typebox';
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import { pickKnownFields } from '../requests/kit/body';

/** Minutes. */
const LEAST_REST = 15;
export const MAX_WINDOW_MINUTES = 1440;

const SHARED = {
  id: Type.String({ minLength: 1, maxLength: 128 }),
  sym: Type.String({ pattern: '^[A-Z0-9()]{2,25}$' }),
  value: Type.Number({ exclusiveMinimum: 0 }),
  repeat: Type.Enum(['once', 'each', 'day']),
};

const PriceRule = Type.Object({ ...SHARED, type: Type.Literal('price'), cond: Type.Enum(['above', 'below']) });
const JumpRule = Type.Object({
  ...SHARED,
  type: Type.Literal('jump'),
  window: Type.Number({ minimum: 1, maximum: MAX_WINDOW_MINUTES }),
  dir: Type.Enum(['up', 'down', 'any']),
});
export const ServerAlertRule = Type.Union([PriceRule, JumpRule]);
export type ServerAlertRule = Static<typeof ServerAlertRule>;

/** Without what a device keeps in it for itself. */
export function pickRuleFields(rule: ServerAlertRule): ServerAlertRule {
  return rule.type === 'price' ? pickKnownFields(PriceRule, rule) : pickKnownFields(JumpRule, rule);
}

export interface PriceWindow {
  price: number;
  /** The lowest and the highest price of the last minutes, this one included. */
  range(minutes: number): { low: number; high: number };
}

/** Figures and signs, which need no translation. */
export interface AlertText {
  title: string;
  body: string;
}

/** What there is to tell now; null while the rule doesn't hold. */
export function evaluateAlertRule(rule: ServerAlertRule, { price, range }: PriceWindow): AlertText | null {
  const body = `${price} $`;
  if (rule.type === 'price') {
    const [holds, sign] = rule.cond === 'above' ? [price >= rule.value, '≥'] : [price <= rule.value, '≤'];
    return holds ? { title: `${rule.sym} ${sign} ${rule.value} $`, body } : null;
  }
  const { low, high } = range(rule.window);
  const rise = rule.dir === 'down' ? 0 : 100 * (price / low - 1);
  const fall = rule.dir === 'up' ? 0 : 100 * (1 - price / high);
  const move = Math.max(rise, fall);
  return move >= rule.value ? { title: `${rule.sym} ${rise > fall ? '▲' : '▼'} ${move.toFixed(2)}%`, body } : null;
}

/** `held`: it has held at every look since it fired. */
export function canFireAgain(rule: ServerAlertRule, firedAt: number | null, held: boolean, now: number): boolean {
  if (firedAt === null) return true;
  if (rule.repeat === 'once') return false;
  if (rule.repeat === 'day') return now - firedAt > DAY + MINUTE;
  // One minute more, for the move that was told to leave the window.
  return rule.type === 'jump' ? now - firedAt > (Math.max(LEAST_REST, rule.window) + 1) * MINUTE : !held;
}
