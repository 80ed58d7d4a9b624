/** The sheet with the details of a stake, from which the user can edit, end or renew it. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Operation, Stake, StakePlan } from '../../diary/types';
import { isLocked, refuseManualEntry } from '../../forms/manual-entry';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../foundation/ui/sheets/sheets';
import { detailMarkup } from './detail-markup';
import { form } from './form';
import { findDepletingOperation, getStakePlan } from './holdings';
import { date } from './words';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { fitAll } from '../../foundation/ui/fit-text';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { dayNow } from '../../foundation/time/days';

type End = Pick<Stake, 'ended' | 'endedAt'>;

const endOfNow = (): End => ({ ended: dayNow(), endedAt: Date.now() });

/**
 * Asks for the day on which the stake ended. The staked units have left the portfolio, but the stake may still run
 * elsewhere, so only the user knows.
 */
function askWhen(gone: Operation): Promise<End | null> {
  return new Promise((answer) => {
    const choice = (text: string, end: () => End | null, cls = ''): SheetButton => ({
      text,
      cls,
      onClick(sheet) {
        answer(end());
        sheet.close();
      },
    });
    openSheet({
      title: T('Завершить стейкинг?'),
      cls: 'confirm-sheet',
      body: html`<p class="sub">${T('Выберите день, когда он закончился. Начисленное после этого дня уйдёт из истории.')}</p>`,
      buttons: [
        choice(T('Отмена'), () => null),
        choice(T('Сегодня'), endOfNow),
        // The stake ends right before the operation. The day is stored as the user's choice, so it remains if the
        // operation is deleted and entered again.
        choice(date(gone.d), () => ({ ended: gone.d, endedAt: gone.t - 1 }), 'primary'),
      ],
      onClose: () => answer(null),
    });
  });
}

async function askToEnd({ autoRenew }: Stake, plan: StakePlan): Promise<End | null> {
  const effect =
    plan.status === 'locked' && !autoRenew
      ? T(
          'Срок блокировки ещё не закончился. Награды перестанут начисляться с сегодняшнего дня, за неполный период будет начислена часть.',
        )
      : T('Награды перестанут начисляться с сегодняшнего дня, за неполный период будет начислена часть.');
  return (await askToConfirm(T('Завершить стейкинг?'), effect, T('Завершить'))) ? endOfNow() : null;
}

async function end(stake: Stake, plan: StakePlan, sheet: Sheet): Promise<void> {
  if (refuseManualEntry()) return;
  const gone = findDepletingOperation(stake);
  const ended = await (gone ? askWhen(gone) : askToEnd(stake, plan));
  const stored = ended && engine.stake(stake.id);
  if (!stored) return;
  engine.saveStake({ ...stored, ...ended });
  sheet.close();
  void app.afterDataChange(T('Стейкинг завершён'));
}

/**
 * Opens the form for a new stake with the same terms. Its deposit includes the rewards that were added to the old one.
 */
function renew(stake: Stake, plan: StakePlan): void {
  const { asset, apr, term, payout, every, compound, autoRenew, note } = stake;
  const start = engine.stakeEndDay(stake, plan);
  form(null, { asset, qty: plan.principal, apr, term, payout, every, compound, autoRenew, note, start });
}

function leadingTo(next: () => void): SheetButton['onClick'] {
  return (sheet) => {
    sheet.close();
    next();
  };
}

function buttons(stake: Stake, plan: StakePlan): SheetButton[] {
  if (isLocked()) return [];
  const change = { text: T('Изменить'), icon: 'edit', onClick: leadingTo(() => form(stake)) };
  if (plan.status !== 'ended')
    return [
      change,
      { text: T('Завершить'), cls: 'primary', icon: 'check', onClick: (sheet) => void end(stake, plan, sheet) },
    ];
  if (!(stake.term > 0)) return [change];
  return [
    change,
    { text: T('Продлить'), cls: 'primary', icon: 'refresh', onClick: leadingTo(() => renew(stake, plan)) },
  ];
}

export function detail(id: string): void {
  const stake = engine.stake(id);
  if (!stake) return;
  const plan = getStakePlan(stake);
  fitAll(openSheet({ title: T('Стейкинг'), body: detailMarkup(stake, plan), buttons: buttons(stake, plan) }).body);
}
