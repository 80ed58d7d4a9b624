/** The sheet with the coins in Earn and staking, from which they can be redeemed to the spot account. */
import { renderInfoNote } from '../../../account/sheets/form-parts';
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import { formatNumber } from '../../../foundation/text/numbers';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { api } from '../../api';
import type { EarnPosition } from '../../connection/types';
import { closeSheetOnPortfolioChange, openTradingIntro } from './trading-intro';
import { LoadableList } from './loadable-list';
import { isOrderPossiblyExecuted, sendTradeRequest } from './send-trade-request';
import { vibrate } from '../../../foundation/ui/elements';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';

const RELOAD_DELAY = 1500;

const getPositionKey = ({ req }: EarnPosition): string => JSON.stringify(req);

function openPositionsSheet(ex: string): Sheet {
  const sheet = openSheet({ title: T('Earn и стейкинг · {ex}', { ex }), cls: 'au-sheet' });
  const pendingKeys = new Set<string>();
  const positions = new LoadableList(api.earnList, draw);

  function row(position: EarnPosition, index: number): Markup {
    const { amt, ccy, title, note, can } = position;
    const off = !can || pendingKeys.has(getPositionKey(position));
    return html`<li><span><b class="num">${formatNumber(amt, 8)} ${ccy}</b><small class="row-s">${title}${note && ` · ${note}`}</small></span>
      <button type="button" class="btn sm ${!can && 'plain'}" data-redeem="${index}" ${off && 'disabled'}>${T('Вывести')}</button></li>`;
  }

  function draw(): void {
    const note = T(
      'Вывод вы подтвердите в системном окне. Монеты возвращаются на спотовый счёт биржи — не на внешний кошелёк. Досрочный вывод из стейкинга может лишить начисленного дохода.',
    );
    reconcileHtml(
      sheet.body,
      html`<div class="au-stack">${positions.render(T('В Earn и стейкинге ничего нет'), row)}${renderInfoNote('shield', note)}</div>`,
    );
  }

  async function redeem(position: EarnPosition): Promise<void> {
    vibrate();
    pendingKeys.add(getPositionKey(position));
    draw();
    const outcome = await sendTradeRequest(position.req, T('Вывод отправлен'));
    pendingKeys.delete(getPositionKey(position));
    draw();
    if (isOrderPossiblyExecuted(outcome)) setTimeout(() => sheet.closed || positions.load(), RELOAD_DELAY);
  }

  sheet.body.addEventListener('click', (event) => {
    const index = findClosestTarget(event, '[data-redeem]')?.dataset['redeem'];
    const position = index && positions.items[Number(index)];
    if (position) void redeem(position);
  });
  void positions.load(true);
  return sheet;
}

/**
 * Opens the sheet with the coins in Earn and staking. If trading isn't allowed yet, asks the user to allow it and
 * returns null.
 */
export function openEarnSheet(): Sheet | null {
  const connection = api.link();
  if (connection && api.tradeOn(connection))
    return closeSheetOnPortfolioChange(openPositionsSheet(api.exName(connection.ex)));
  openTradingIntro();
  return null;
}
