/** The card of a combined portfolio, with the portfolios that it adds up. */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { getOpenDiary } from '../../../diary/opening/open-diary';
import { getPortfolioConnectionName } from './rows';
import { openChosenPortfolio, runWhenTabBecomesLeader } from '../../../diary/portfolios/switch-portfolio';
import { isCombinedPortfolio } from '../../../diary/registry/portfolio-kind';
import { rebuildOpenCombinedPortfolio } from '../../../diary/combined/open-portfolio';
import type { MemberInfo, CombinedPortfolioInfo } from '../../../diary/types';
import { renderAfterPointerUp } from '../../../foundation/ui/after-pointer-up';
import { vibrate, createElementFromMarkup, $$ } from '../../../foundation/ui/elements';
import { formatRelativeTime } from '../../../foundation/time/date-text';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';

function getCombinedInfo(): Partial<CombinedPortfolioInfo> {
  return getOpenDiary()?.sum ?? {};
}

/** Explains why a combined portfolio can't be edited. */
export function explainReadOnlyPortfolio(): string {
  const names = (getCombinedInfo().info ?? []).map(({ name }) => T('«{n}»', { n: T(name) })).join(', ');
  return names
    ? T('Это общий портфель: он складывает портфели {list}. Операции и активы добавляются в них самих.', {
        list: names,
      })
    : T('Это общий портфель: он складывает другие портфели. Операции и активы добавляются в них самих.');
}

function describeMember(member: MemberInfo): string {
  const api = member.kind === 'api';
  const updated = member.lastOk ? T('обновлён {t}', { t: formatRelativeTime(member.lastOk) }) : T('Ещё не обновлялся');
  return [api ? getPortfolioConnectionName(member) : T('обычный'), T('операций: {n}', { n: member.n }), api && updated]
    .filter(Boolean)
    .join(' · ');
}

function row(member: MemberInfo): Markup {
  return html`<button type="button" class="row pf" data-sumopen="${member.id}">${icon(member.kind === 'api' ? 'zap' : 'edit')}
    <span><b class="row-t"><span class="ell">${T(member.name)}</span></b><small class="row-s ell">${describeMember(member)}</small></span>${icon('chevR')}</button>`;
}

function warning(text: string): Markup {
  return html`<p class="warnbox">${icon('info')}${text}</p>`;
}

/** The card's markup; empty when the open portfolio isn't a combined one. */
export function renderCombinedPortfolioCard(): Markup {
  if (!isCombinedPortfolio(getOpenDiary())) return html``;
  const { info = [], built, missing = [] } = getCombinedInfo();
  const counted = [
    T('Складывает портфели: {n}', { n: info.length }),
    built && T('собран {t}', { t: formatRelativeTime(built) }),
  ];
  return html`<section class="card pf-sum" data-sumcard>
    <div class="card-head">${icon('layers')}<h2 class="title">${T('Общий портфель')}</h2>
      <button type="button" class="btn sm" data-sumsync>${icon('refresh')}${T('Обновить')}</button></div>
    <p class="sub">${counted.filter(Boolean).join(' · ')}</p>
    ${info.length > 0 ? html`<div class="rows">${info.map(row)}</div>` : warning(T('В общем портфеле нет портфелей — добавьте их в «Состав».'))}
    ${missing.length > 0 && warning(T('Удалённых портфелей в составе: {n} — они не учитываются.', { n: missing.length }))}
    ${info.some(({ kind }) => kind === 'api') && html`<p class="hint">${T('Портфель API обновляется со счёта, когда открыт он сам: здесь — данные его последнего обновления, цены — текущие.')}</p>`}
    <button type="button" class="btn" data-summembers>${icon('layers')}${T('Состав')}</button>
    <p class="hint">${explainReadOnlyPortfolio()}</p>
  </section>`;
}

function redrawNow(): void {
  if (typeof document === 'undefined') return;
  const card = renderCombinedPortfolioCard();
  for (const shown of $$('[data-sumcard]')) {
    if (isCombinedPortfolio(getOpenDiary())) shown.replaceWith(createElementFromMarkup(card));
    else shown.remove();
  }
}

/** Updates the cards on the page, and removes them when the open portfolio isn't a combined one. */
export function redrawCombinedPortfolioCards(): void {
  renderAfterPointerUp(redrawNow);
}

/** Handles the clicks on cards of combined portfolios on all screens. */
export function listenToCombinedPortfolioCards(openMembersSheet: () => void): void {
  document.addEventListener('click', (event) => {
    const pressed = findClosestTarget(event, '[data-sumsync], [data-summembers], [data-sumopen]');
    if (!pressed) return;
    vibrate();
    const { sumsync, sumopen } = pressed.dataset;
    if (sumopen !== undefined) openChosenPortfolio(sumopen);
    else if (sumsync === undefined) openMembersSheet();
    else {
      runWhenTabBecomesLeader(() => {
        rebuildOpenCombinedPortfolio();
        redrawCombinedPortfolioCards();
      });
    }
  });
}
