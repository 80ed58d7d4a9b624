/** Pages and chart tools that the owner of the server may hide from accounts. */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { toast } from '../../foundation/ui/toasts';

export const FEATURES: Readonly<Record<string, string>> = Object.assign(Object.create(null), {
  voice: 'Ruzer',
  markets: 'Рынки',
  library: 'Библиотека',
  bot: 'Торговый бот',
  'mk-mcap': 'Капитализация рынка',
  'mk-fng': 'Индекс страха и жадности',
  'mk-difficulty': 'Сложность сети Bitcoin',
  'mk-etf': 'Притоки в спотовые Bitcoin-ETF',
  'mk-liq': 'Ликвидации',
});

export const TOOLS: Readonly<Record<string, string>> = Object.assign(Object.create(null), {
  demo: 'Демотрейдинг',
  sim: 'Симулятор торговли',
});

function seen(id: string): boolean {
  return QZ.cond?.feature(id).visible ?? true;
}

/** Whether this account may open the page now. */
export function featureOk(view: string): boolean {
  return !(view in FEATURES) || seen(view);
}

/** Changes exactly when one of the pages comes or goes. */
export function featureSignature(): string {
  return Object.keys(FEATURES)
    .map((id) => `${id}:${seen(id)}`)
    .join(',');
}

/** Says that a page or tool is closed to this account just now. */
export function showFeatureUnavailable(name: string): void {
  toast(T('Раздел «{n}» сейчас недоступен', { n: T(name) }), '', 3000);
}

/** Whether the tool's button is drawn. */
export function toolSeen(tool: string): boolean {
  return seen(tool);
}

/** Whether the tool may be in use now; who keeps it switched on turns it off when not. */
export function toolOk(tool: string): boolean {
  return seen(tool);
}

/** On a tap: may the tool open? */
export function toolTry(tool: string): boolean {
  const open = seen(tool);
  if (!open) showFeatureUnavailable(TOOLS[tool] ?? tool);
  return open;
}
