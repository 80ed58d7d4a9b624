/** Renders the journal for all screens that show it, with a header for each group. */
import { app } from '../../app/app';
import { getAmountInDisplayCurrency } from '../../app/kit/operations/amounts';
import { type JournalRecord, sortNewestFirst } from '../../app/kit/operations/journal';
import { formatMoneyInCurrency } from '../../app/kit/format-money';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { UNIT_EPSILON, MONEY_EPSILON } from '../../diary/ledger/allocation';
import { isManualEntryLocked } from '../../forms/manual-entry';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { renderColorSwatch } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import { renderEmptyState } from '../../foundation/ui/empty-state';
import {
  sortRecordsByGroup,
  groupJournalRecords,
  getRecordGroupKey,
  type JournalGrouping,
  getRecordTypePhrase,
  calculateNetUnitChange,
} from './group-records';
import { formatQuantity, MINUS } from '../../foundation/text/numbers';
import { getSignClass } from '../../foundation/helpers';
import { formatDate } from '../../foundation/time/date-text';
import { addDays, getToday } from '../../foundation/time/days';
import { sum } from '../../foundation/lists';

interface GroupHeader {
  label: Markup | string;
  figure?: Markup | false;
}

function createDayHeader(day: string, members: readonly JournalRecord[]): GroupHeader {
  const today = getToday();
  const label = day === today ? T('Сегодня') : day === addDays(today, -1) ? T('Вчера') : formatDate(day);
  const flow = sum(
    members.filter(({ type }) => type === 'deposit' || type === 'withdraw'),
    getAmountInDisplayCurrency,
  );
  return {
    label,
    figure:
      Math.abs(flow) > MONEY_EPSILON &&
      html`<b class="num ${getSignClass(flow)}">${formatMoneyInCurrency(app.displayCur(), flow, { sign: true })}</b>`,
  };
}

function createTypeHeader(type: string, members: readonly JournalRecord[]): GroupHeader {
  const turnover = sum(members, (record) => Math.abs(getAmountInDisplayCurrency(record) ?? 0));
  return {
    label: html`${renderColorSwatch(vc.opColor(type))}${T(getRecordTypePhrase(type))}`,
    figure: turnover > MONEY_EPSILON && html`<b class="num">${formatMoneyInCurrency(app.displayCur(), turnover)}</b>`,
  };
}

function createAssetHeader(key: string, members: readonly JournalRecord[]): GroupHeader {
  const id = key.slice(2);
  if (key.startsWith('c:')) return { label: T(id) };
  const asset = key.startsWith('a:') ? engine.asset(id) : null;
  if (!asset) return { label: T('Без актива') };
  const { ticker, name } = asset;
  const units = calculateNetUnitChange(members, id, engine.unitsMoved);
  return {
    label: html`${ticker}${name && name !== ticker && html` <small>${name}</small>`}`,
    figure:
      Math.abs(units) > UNIT_EPSILON &&
      html`<b class="num ${getSignClass(units)}">${units > 0 ? '+' : MINUS}${formatQuantity(Math.abs(units))} ${ticker}</b>`,
  };
}

const HEADER_CREATORS = { day: createDayHeader, type: createTypeHeader, asset: createAssetHeader } as const;

function renderHeader(key: string, grouping: JournalGrouping, members: readonly JournalRecord[]): Markup {
  const { label, figure } = HEADER_CREATORS[grouping](key, members);
  return html`<h3 class="grp-h"><span class="ell">${label}</span><span class="badge num">${members.length}</span>${figure}</h3>`;
}

/**
 * Renders `visibleRecords`, such as one page of the journal. The header of each group counts and adds up all its
 * records in `allRecords`. If both parameters are the same array, it must be sorted from newest to oldest. Otherwise
 * the caller must arrange `visibleRecords` by group.
 */
export function renderGroupedJournal(
  allRecords: readonly JournalRecord[],
  visibleRecords: readonly JournalRecord[],
  grouping: JournalGrouping,
): Markup {
  const groups = groupJournalRecords(allRecords, grouping);
  const visibleGroups = groupJournalRecords(
    visibleRecords === allRecords ? sortRecordsByGroup(allRecords, grouping) : visibleRecords,
    grouping,
  );
  const lists = [...visibleGroups].map(
    ([key, records]) =>
      html`${renderHeader(key, grouping, groups.get(key) ?? records)}<div class="rows">${records.map((record) => vc.opRow(record, grouping !== 'day'))}</div>`,
  );
  return html`${lists}`;
}

export function renderEmptyJournal(): Markup {
  const hint = T('Добавьте покупку, продажу или пополнение — портфель и графики обновятся сразу.');
  return renderEmptyState('operations', { title: T('Операций нет'), ...(!isManualEntryLocked() && { text: hint }) });
}

/** The journal's functions that are available to other modules as `QZ.opsJournal`. */
export const journalFunctions = {
  sorted: sortNewestFirst,
  arrange: sortRecordsByGroup,
  journal: renderGroupedJournal,
  groupKey: getRecordGroupKey,
};
QZ.opsJournal = journalFunctions;
