/** Selects the portfolios that a combined portfolio adds up. */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { store } from '../../../foundation/store';
import { getOpenDiary } from '../../../diary/opening/open-diary';
import { readClosedPortfolio } from '../../../diary/registry/portfolio-files';
import { getCurrentPortfolioId, listPortfolios } from '../../../diary/registry/portfolio-registry';
import { getPortfolioConnectionName } from './rows';
import { runWhenTabBecomesLeader } from '../../../diary/portfolios/switch-portfolio';
import { redrawCombinedPortfolioCards } from './combined-card';
import { isCombinedPortfolio } from '../../../diary/registry/portfolio-kind';
import { listMemberPortfolioIds, changePortfoliosToCombine } from '../../../diary/combined/open-portfolio';
import { vibrate } from '../../../foundation/ui/elements';
import { toast } from '../../../foundation/ui/toasts';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';

/**
 * Checkbox rows for the portfolios that can be members: all that aren't combined portfolios themselves. The portfolio
 * with the id `ownId` is left out.
 */
export function renderPortfolioCheckboxes(selected: readonly string[], ownId?: string): Markup {
  const offered = listPortfolios().filter(({ id, kind }) => kind !== 'sum' && id !== ownId);
  if (offered.length === 0) return html`<p class="hint">${T('Сначала создайте хотя бы два портфеля.')}</p>`;
  const choices = offered.map(
    (one) => html`<button type="button" class="row pf" role="checkbox"
    aria-checked="${String(selected.includes(one.id))}" data-sumpick="${one.id}"><i class="tick">${icon('check')}</i>
    <span><b class="row-t"><span class="ell">${T(one.name)}</span></b><small class="row-s ell">${one.kind === 'api' ? getPortfolioConnectionName(one) : T('обычный')}</small></span></button>`,
  );
  return html`${choices}`;
}

/**
 * Selects or deselects the portfolio of the clicked row, and returns the new list of selected ids. A newly selected id
 * is added at the end.
 */
export function toggleSelectedPortfolio(row: HTMLElement, selectedIds: readonly string[]): string[] {
  const id = row.dataset['sumpick'] ?? '';
  const off = selectedIds.includes(id);
  row.setAttribute('aria-checked', String(!off));
  return off ? selectedIds.filter((one) => one !== id) : [...selectedIds, id];
}

async function saveMembers(id: string, selected: readonly string[], onSaved?: () => void): Promise<void> {
  const changed = changePortfoliosToCombine(id, selected);
  redrawCombinedPortfolioCards();
  onSaved?.();
  if (!changed) toast(T('Не удалось сохранить портфель'), 'err');
  else if (await store.written()) toast(T('Состав сохранён'), 'ok');
}

/**
 * Opens the sheet in which the members of a combined portfolio are selected. Returns null if the portfolio isn't a
 * combined one.
 */
export function openCombinedPortfolioMembersSheet(
  id = getCurrentPortfolioId(),
  onSaved?: () => void,
): ReturnType<typeof openSheet> | null {
  const doc = id === getCurrentPortfolioId() ? getOpenDiary() : readClosedPortfolio(id);
  if (!isCombinedPortfolio(doc)) return null;
  // The selection may include deleted portfolios, which aren't listed.
  let selected = listMemberPortfolioIds(doc);
  const sheet = openSheet({
    title: T('Состав общего портфеля'),
    body: html`<p class="sub">${T('Отметьте портфели, которые нужно сложить.')}</p><div class="rows">${renderPortfolioCheckboxes(selected, id)}</div>`,
    buttons: [
      {
        text: T('Сохранить'),
        cls: 'primary',
        icon: 'check',
        onClick: (self) => {
          if (selected.length < 2) {
            toast(T('Выберите хотя бы два портфеля'), 'err');
            return;
          }
          self.close();
          runWhenTabBecomesLeader(() => saveMembers(id, selected, onSaved));
        },
      },
    ],
  });
  sheet.body.addEventListener('click', (event) => {
    const row = findClosestTarget(event, '[data-sumpick]');
    if (!row) return;
    vibrate();
    selected = toggleSelectedPortfolio(row, selected);
  });
  return sheet;
}
