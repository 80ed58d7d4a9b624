/** The staking screens. The rewards aren't calculated here but in the diary's engine. */
import { vc } from '../../app/vc';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { renderAssetStakes, renderStakingCard, renderStakeRow } from './staking-card';
import { openStakeDetails } from './stake-details';
import { openStakeForm } from './stake-form';
import { listCurrentStakes, getUnstakedUnits } from './stake-holdings';
import { refreshStakeRates } from './stake-rates';
import { describeStakeChanges } from './stake-texts';
import './staking.css';

const HELP = [
  [
    'Что это.',
    'Любой актив можно отправить в стейкинг: укажите депозит, процент, срок блокировки и как выплачивается доход — награды будут зачисляться на счёт автоматически.',
  ],
  [
    'Награды.',
    'Награды зачисляются на счёт в дни выплат и входят в доходность. Сложный процент — награды добавляются к депозиту, фиксированный — процент считается от первого депозита.',
  ],
  [
    'Ставка.',
    'Вручную или с биржи, если она отдаёт ставки: выберите продукт (гибкий или на срок), и ставка будет обновляться сама, когда биржа её меняет. Новая ставка действует с того дня, прошлые выплаты не меняются.',
  ],
  ['Выплаты.', 'Ежедневно, еженедельно, ежемесячно, ежегодно или свой период — каждые сколько-то дней.'],
  [
    'Срок.',
    'Бессрочный стейкинг идёт, пока вы его не завершите. Стейкинг на срок блокирует депозит до конца срока и может продлеваться сам.',
  ],
] as const;

function help(): void {
  vc.helpSheet(
    T('Стейкинг'),
    HELP.map(([lead, text]) => [T(lead), T(text)] as const),
  );
}

/**
 * Handles a click on a control of the staking screens. Returns false if another element was clicked. `beforeOpen` is
 * called before a form or the details of a stake open.
 */
function handleClick(pressed: Element, beforeOpen?: () => void): boolean {
  const control = pressed.closest<HTMLElement>('[data-help="stake"], [data-stakeadd], [data-stake]');
  if (!control) return false;
  const { stakeadd, stake } = control.dataset;
  if (stakeadd === undefined && stake === undefined) help();
  else {
    beforeOpen?.();
    if (stake === undefined) openStakeForm(null, { asset: stakeadd });
    else openStakeDetails(stake);
  }
  return true;
}

export const staking = {
  row: renderStakeRow,
  cardHtml: renderStakingCard,
  assetBlock: renderAssetStakes,
  help,
  handleClick,
  form: openStakeForm,
  detail: openStakeDetails,
  refreshRates: refreshStakeRates,
  changeText: describeStakeChanges,
  current: listCurrentStakes,
  freeQty: getUnstakedUnits,
};
QZ.staking = staking;
