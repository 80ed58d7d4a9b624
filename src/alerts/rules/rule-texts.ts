/** The names and descriptions of alert rules in the user's language, and the choices that the rule form offers. */
import { findDrawing } from '../../charts/drawings/store/drawing-store';
import type { JumpTarget, StoredAlertRule, AlertType } from '../../diary/document/alert-records';
import { T } from '../../foundation/i18n';
import { formatMoney, formatUsd } from '../../foundation/text/money';
import { formatNumber } from '../../foundation/text/numbers';
import { liq } from '../../market/liq';
import type { QuoteItem } from '../../market/types';
import { findMarketIndexOfRule, getRuleTicker, getRuleWindowMinutes } from './rule-subject';

/** The types that the user can choose in the rule form. */
export const SELECTABLE_ALERT_TYPES = ['jump', 'price', 'assetDay', 'value', 'pnlDay', 'plan', 'summary'] as const;
/** The time windows, in minutes, that the form offers for a rule on sharp moves. */
export const SHARP_MOVE_WINDOWS = [5, 15, 60, 240, 1440] as const;
export const DEFAULT_SUMMARY_TIME = '21:00';

/** What a rule on sharp moves can watch, each with its label in the current language. */
export function listSharpMoveTargets(): [JumpTarget, string][] {
  return [
    ['portfolio', T('Портфель')],
    ['fx', T('Курс рубля')],
    ['asset', T('Актив')],
    ['index', T('Индекс')],
  ];
}

/** The text for a time window, such as "15 min". Without `minutes` the default window is used. */
export function formatTimeWindow(minutes?: number): string {
  const n = getRuleWindowMinutes({ window: minutes });
  if (n < 60) return T('{n} мин', { n });
  if (n === 60) return T('1 час');
  return n === 1440 ? T('24 часа') : T('{n} часа', { n: n / 60 });
}

export function getMarketIndexName({ name, tr }: QuoteItem): string {
  return tr ? T(name) : name;
}

/** The name of what a rule on sharp moves watches: the portfolio, the ruble's rate, an asset's ticker or an index. */
export function getSharpMoveSubjectName(rule: StoredAlertRule): string {
  if (rule.target === 'portfolio') return T('Портфель');
  if (rule.target === 'fx') return 'USD/RUB';
  if (rule.target !== 'index') return getRuleTicker(rule);
  const index = findMarketIndexOfRule(rule);
  return index ? getMarketIndexName(index) : (rule.quote ?? '');
}

/** Formats a value that a rule on sharp moves watches, for example a price or the ruble's rate. */
export function formatSharpMoveValue({ target }: Pick<StoredAlertRule, 'target'>, value: number): string {
  if (target === 'portfolio') return formatMoney(value, 'USD');
  if (target === 'fx') return `${formatNumber(value, 2)} ₽`;
  return target === 'index' ? formatNumber(value, 2) : formatUsd(value);
}

export function getDrawingName({ name }: StoredAlertRule): string {
  return name ? T(name) : T('Рисунок');
}

const getBoundSign = ({ cond }: StoredAlertRule): string => (cond === 'below' ? '≤' : '≥');

function formatThreshold({ dir, value }: StoredAlertRule): string {
  return `${dir === 'up' ? '▲' : dir === 'down' ? '▼' : '±'} ${formatNumber(value, 2)}%`;
}

function describeLiquidations({ sym, side, min = 0, ex }: StoredAlertRule): string {
  const sides = side === 'long' ? T('лонги') : side === 'short' ? T('шорты') : T('лонги и шорты');
  const size = T('от {v}', { v: liq.usd(min) });
  const where = ex && ex !== 'any' ? liq.exName(ex) : T('любая биржа');
  return T('{a}: {b}', { a: sym || T('Любой актив'), b: `${sides} ${size} · ${where}` });
}

function describeFundFlows({ dir, min = 0 }: StoredAlertRule): string {
  const direction = dir === 'in' ? T('Только приток') : dir === 'out' ? T('Только отток') : T('Приток или отток');
  const size = min > 0 ? ` ${T('от {v}', { v: liq.usd(min * 1e6) })}` : '';
  return `${direction}${size} · ${T('итог дня по фондам США')}`;
}

function describeCrossing(rule: StoredAlertRule): string {
  const event = T('цена пересечёт «{n}»', { n: getDrawingName(rule) });
  const text = rule.title ? T('{a}: {b}', { a: rule.title, b: event }) : event;
  return findDrawing(rule.key ?? '', rule.draw) ? text : `${text} · ${T('рисунок удалён')}`;
}

const TEXTS_BY_TYPE = new Map<string, { name(): string; text(rule: StoredAlertRule): string }>(
  Object.entries({
    price: {
      name: () => T('Цена актива'),
      text: (rule) => `${getRuleTicker(rule)} ${getBoundSign(rule)} ${formatUsd(rule.value)}`,
    },
    assetDay: {
      name: () => T('Изменение актива за день'),
      text: (rule) => `${getRuleTicker(rule)} ${T('{p} за день', { p: formatThreshold(rule) })}`,
    },
    value: {
      name: () => T('Стоимость портфеля'),
      text: (rule) => `${T('Портфель')} ${getBoundSign(rule)} ${formatMoney(rule.value, 'USD')}`,
    },
    pnlDay: {
      name: () => T('Изменение портфеля за день'),
      text: (rule) => T('Портфель {c} за день', { c: formatThreshold(rule) }),
    },
    plan: {
      name: () => T('Отклонение от плана'),
      text: ({ value }) => `${T('Отклонение категории от плана')} ≥ ${formatNumber(value, 1)} ${T('п.п.')}`,
    },
    summary: {
      name: () => T('Ежедневная сводка'),
      text: ({ time }) => T('Каждый день в {t}', { t: time || DEFAULT_SUMMARY_TIME }),
    },
    jump: {
      name: () => T('Резкое движение'),
      text: (rule) =>
        `${getSharpMoveSubjectName(rule)} ${T('{c} за {w}', { c: formatThreshold(rule), w: formatTimeWindow(rule.window) })}`,
    },
    myMoves: {
      name: () => T('Резкие движения моих активов'),
      text: ({ h1, h24 }) =>
        T('Любой мой актив: ±{a}% за 1 час или ±{b}% за 24 часа', { a: formatNumber(h1, 1), b: formatNumber(h24, 1) }),
    },
    liq: { name: () => T('Ликвидации'), text: describeLiquidations },
    mkDiff: { name: () => T('Пересчёт сложности сети'), text: () => T('Каждый пересчёт сложности сети Bitcoin') },
    mkEtf: { name: () => T('Притоки Bitcoin-ETF'), text: describeFundFlows },
    draw: { name: () => T('Пересечение рисунка'), text: describeCrossing },
  } satisfies Record<AlertType, { name(): string; text(rule: StoredAlertRule): string }>),
);

/** The name of a rule type in the current language. An unknown type is returned unchanged. */
export function getAlertTypeName(type: string): string {
  return TEXTS_BY_TYPE.get(type)?.name() ?? type;
}

/** Describes the condition of a rule in one line. Returns an empty text for an unknown type. */
export function describeAlertRule(rule: StoredAlertRule): string {
  return TEXTS_BY_TYPE.get(rule.type)?.text(rule) ?? '';
}
