/**
 * The list of portfolios, and a folded version that shows only the open one. The screen that contains the list has to
 * handle its clicks.
 */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { renderDotSeparatedUnbreakableItems } from '../../../foundation/ui/dot-separated';
import { QZ } from '../../../foundation/qz';
import {
  countPortfolios,
  getCurrentPortfolioId,
  listPortfolios,
  type PortfolioEntry,
} from '../../../diary/registry/portfolio-registry';
import './rows.css';
import { formatRelativeTime } from '../../../foundation/time/date-text';

/**
 * The text that tells which exchange or blockchain fills a connected portfolio. Use it for portfolios of the kind "api"
 * only.
 */
export function getPortfolioConnectionName(portfolio: Pick<PortfolioEntry, 'ex' | 'chain'>): string {
  return QZ.api?.pfLabel(portfolio) ?? '';
}

function formatPortfolioValue({ id, usd }: PortfolioEntry): string | null {
  if (usd === undefined || !Number.isFinite(usd)) return null;
  return QZ.vc?.money(usd, id === getCurrentPortfolioId() ? QZ.app?.live : null) ?? null;
}

/** The line below a portfolio's name: whether it is open, how it is filled, its value and when it was last updated. */
function describePortfolio(one: PortfolioEntry): Markup {
  const open = one.id === getCurrentPortfolioId();
  return renderDotSeparatedUnbreakableItems([
    open && T('открыт'),
    one.kind === 'api' && getPortfolioConnectionName(one),
    one.kind === 'sum' && T('общий'),
    one.kind === 'sum' && one.n ? T('портфелей: {n}', { n: one.n }) : null,
    formatPortfolioValue(one),
    !open && one.d ? T('обновлён {t}', { t: formatRelativeTime(one.d) }) : null,
  ]);
}

function renderPortfolioRow(one: PortfolioEntry, withMenu: boolean): Markup {
  const open = one.id === getCurrentPortfolioId();
  return html`<div class="pf-row${open && ' on'}">
    <button type="button" class="pf-open" data-pfopen="${one.id}" ${open && html`aria-current="true"`}><i class="pf-mark"></i>
      <span class="stretch"><b class="ell">${T(one.name)}</b><small>${describePortfolio(one)}</small></span></button>
    ${withMenu && html`<button type="button" class="icon-btn" data-pfmenu="${one.id}" aria-label="${T('Действия')}">${icon('edit')}</button>`}
  </div>`;
}

/** The rows of all portfolios. `withMenu` adds an edit button to each. */
export function renderPortfolioRows(withMenu = false): Markup {
  return html`${listPortfolios().map((one) => renderPortfolioRow(one, withMenu))}`;
}

function getOtherPortfoliosLabel(): string {
  return T('Другие портфели · {n}', { n: countPortfolios() - 1 });
}

/**
 * Renders the collapsed list of portfolios. It shows the open portfolio and, if there are others, a button that expands
 * the list.
 */
export function renderPortfolioDropdown(withMenu = false, id?: string): Markup {
  const rows = html`<div class="pf-list" ${id && html`id="${id}"`}>${renderPortfolioRows(withMenu)}</div>`;
  if (countPortfolios() < 2) return rows;
  return html`<div class="pf-drop">${rows}
    <button type="button" class="pf-toggle" data-pftoggle aria-expanded="false"><span>${getOtherPortfoliosLabel()}</span>${icon('chevD')}</button></div>`;
}

/** Folds or unfolds the list of portfolios in which the clicked button stands. */
export function togglePortfolioDropdown(button: HTMLElement): void {
  const drop = button.closest('.pf-drop');
  if (!drop) return;
  const open = drop.classList.toggle('open');
  button.setAttribute('aria-expanded', String(open));
  const label = button.querySelector('span');
  if (label) label.textContent = open ? T('Свернуть список') : getOtherPortfoliosLabel();
}

/**
 * Whether a portfolio with this name exists. Names are compared as they are displayed, and upper and lower case count
 * as the same.
 */
export function isPortfolioNameTaken(name: string): boolean {
  const wanted = name.trim().toLowerCase();
  return listPortfolios().some((one) => T(one.name).toLowerCase() === wanted);
}
