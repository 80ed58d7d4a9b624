/** The sheet with the coins in Earn and staking, from which they can be redeemed to the spot account. */
import { infoNote } from '../../../account/sheets/form-parts';
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import { num } from '../../../foundation/text/numbers';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { api } from '../../api';
import type { EarnPosition } from '../../orders/lists';
import { closeOnPortfolioChange, tradeIntro } from './intro';
import { LoadableList } from './loadable-list';
import { isPossiblyExecuted, tradeDone } from './outcome';
import { haptic } from '../../../foundation/ui/elements';
import { renew } from '../../../foundation/ui/reconcile-html';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { closestTarget } from '../../../foundation/ui/click-delegation';

const LISTED_MS = 1500;

const nameOf = ({ req }: EarnPosition): string => JSON.stringify(req);

function positionsSheet(ex: string): Sheet {
  const sheet = openSheet({ title: T('Earn и стейкинг · {ex}', { ex }), cls: 'au-sheet' });
  const pendingKeys = new Set<string>();
  const positions = new LoadableList(api.earnList, draw);

  function row(position: EarnPosition, index: number): Markup {
    const { amt, ccy, title, note, can } = position;
    const off = !can || pendingKeys.has(nameOf(position));
    return html`<li><span><b class="num">${num(amt, 8)} ${ccy}</b><small class="row-s">${title}${note && ` · ${note}`}</small></span>
      <button type="button" class="btn sm ${!can && 'plain'}" data-redeem="${index}" ${off && 'disabled'}>${T('Вывести')}</button></li>`;
  }

  function draw(): void {
    const note = T(
      'Вывод вы подтвердите в системном окне. Монеты возвращаются на спотовый счёт биржи — не на внешний кошелёк. Досрочный вывод из стейкинга может лишить начисленного дохода.',
    );
    renew(
      sheet.body,
      html`<div class="au-stack">${positions.markup(T('В Earn и стейкинге ничего нет'), row)}${infoNote('shield', note)}</div>`,
    );
  }

  async function redeem(position: EarnPosition): Promise<void> {
    haptic();
    pendingKeys.add(nameOf(position));
    draw();
    const outcome = await tradeDone(position.req, T('Вывод отправлен'));
    pendingKeys.delete(nameOf(position));
    draw();
    if (isPossiblyExecuted(outcome)) setTimeout(() => sheet.closed || positions.load(), LISTED_MS);
  }

  sheet.body.addEventListener('click', (event) => {
    const index = closestTarget(event, '[data-redeem]')?.dataset['redeem'];
    const position = index && positions.items[Number(index)];
    if (position) void redeem(position);
  });
  void positions.load(true);
  return sheet;
}

/** Opens the sheet, or asks the user to allow trading first. */
export function earnSheet(): Sheet | null {
  const accountLink = api.link();
  if (accountLink && api.tradeOn(accountLink))
    return closeOnPortfolioChange(positionsSheet(api.exName(accountLink.ex)));
  tradeIntro();
  return null;
}
