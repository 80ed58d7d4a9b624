/** The list of an asset's operations and of the events of its stakes. At first, only the newest ones are shown. */
import { isStakeRecord, type JournalRecord, sortNewestFirst } from '../../app/kit/operations/journal';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { isSaleWithProfitOrLoss } from './position';

const FIRST_ROWS = 30;

export interface HistoryOptions {
  assetId: string;
  records: readonly JournalRecord[];
  type: string;
  showsAll: boolean;
  /**
   * Whether the user can't delete operations here, because they come from a linked account or from the members of a
   * combined portfolio.
   */
  isLocked: boolean;
}

function involvesAsset(record: JournalRecord, assetId: string): boolean {
  if (record.asset === assetId || isStakeRecord(record)) return record.asset === assetId;
  return (
    record.toAsset === assetId ||
    record.fund === assetId ||
    (record.type === 'compose' && Object.hasOwn(record.changed ?? record.parts ?? {}, assetId))
  );
}

export function listAssetJournalRecords(assetId: string): JournalRecord[] {
  const records = [...(engine.get()?.ops ?? []), ...engine.stakeJournal()];
  return sortNewestFirst(records.filter((record) => involvesAsset(record, assetId)));
}

export function renderAssetHistoryHeader(records: readonly JournalRecord[]): Markup {
  const title = T('История операций');
  const filter =
    records.length > 1 &&
    html`<div class="in"><select data-history aria-label="${title}">${vc.typeOptions(records)}</select>${icon('chevD')}</div>`;
  return html`<div class="asset-section"><h3 class="title">${title}</h3>${filter}</div>`;
}

function renderButton(action: Markup, iconName: string, label: string): Markup {
  return html`<button type="button" class="icon-btn sm" ${action} aria-label="${label}" title="${label}">${icon(iconName)}</button>`;
}

function renderRow(record: JournalRecord, { assetId: id, isLocked: locked }: HistoryOptions): Markup {
  const card =
    isSaleWithProfitOrLoss(record, id) && renderButton(html`data-card="${record.id}"`, 'send', T('Карточка сделки'));
  const remove =
    !locked && !isStakeRecord(record) && renderButton(html`data-delop="${record.id}"`, 'trash', T('Удалить операцию'));
  return html`<li>${vc.opRow(record, true)}<span>${remove}${card}</span></li>`;
}

export function renderAssetHistoryRows(options: HistoryOptions): Markup {
  const { records, type, showsAll: all } = options;
  const matching = type === 'all' ? records : records.filter((record) => vc.typeMatch(record, type));
  if (matching.length === 0) return html`<p class="hint">${T('Операций по активу нет')}</p>`;
  const shown = all ? matching : matching.slice(0, FIRST_ROWS);
  const showAllButton =
    shown.length < matching.length &&
    html`<button type="button" class="link" data-all>${T('Показать все ({n})', { n: matching.length })}${icon('chevD')}</button>`;
  return html`<ul class="asset-history ${options.isLocked && 'locked'}">${shown.map((record) => renderRow(record, options))}</ul>${showAllButton}`;
}
