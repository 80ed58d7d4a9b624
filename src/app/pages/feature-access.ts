/** Pages and chart tools that the server's owner can hide from accounts. */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { toast } from '../../foundation/ui/toasts';

/** The pages that can be hidden: their names by id, as phrases to translate. */
export const HIDEABLE_PAGES: Readonly<Record<string, string>> = Object.assign(Object.create(null), {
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

/** The chart tools that can be hidden: their names by id, as phrases to translate. */
export const HIDEABLE_TOOLS: Readonly<Record<string, string>> = Object.assign(Object.create(null), {
  demo: 'Демотрейдинг',
  sim: 'Симулятор торговли',
});

function isFeatureVisible(id: string): boolean {
  return QZ.cond?.feature(id).visible ?? true;
}

/** Whether this account may open the page now. */
export function canOpenPage(view: string): boolean {
  return !(view in HIDEABLE_PAGES) || isFeatureVisible(view);
}

/** A text that changes whenever a page becomes available or unavailable. */
export function getFeatureAccessFingerprint(): string {
  return Object.keys(HIDEABLE_PAGES)
    .map((id) => `${id}:${isFeatureVisible(id)}`)
    .join(',');
}

export function showFeatureUnavailableToast(featureName: string): void {
  toast(T('Раздел «{n}» сейчас недоступен', { n: T(featureName) }), '', 3000);
}

/** Whether the button of a chart tool is shown. The server's owner can hide it. */
export function isToolButtonVisible(tool: string): boolean {
  return isFeatureVisible(tool);
}

/** Whether a chart tool may be used now. A tool that is running has to stop when this becomes false. */
export function canUseTool(tool: string): boolean {
  return isFeatureVisible(tool);
}

/** Whether the tool may be opened after a click. If not, a message is shown. */
export function canOpenToolOrWarn(tool: string): boolean {
  const open = isFeatureVisible(tool);
  if (!open) showFeatureUnavailableToast(HIDEABLE_TOOLS[tool] ?? tool);
  return open;
}
