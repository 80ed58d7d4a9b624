/** The sheet of one stake, and the ways on from it: change, end, renew. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Stake, StakePlan } from '../../diary/types';
import { isLocked, refuseByHand } from '../../forms/by-hand';
import { T } from '../../foundation/i18n';
import type { Sheet, SheetButton } from '../../foundation/ui/sheets/sheets';
import { detailMarkup } from './detail-markup';
import { form } from './form';
import { planOf } from './holdings';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { fitAll } from '../../foundation/ui/fitting';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { dayNow } from '../../foundation/time/days';

async function end({ id, autoRenew }: Stake, plan: StakePlan, sheet: Sheet): Promise<void> {
  if (refuseByHand()) return;
  const effect =
    plan.status === 'locked' && !autoRenew
      ? T(
          'Срок блокировки ещё не закончился. Награды перестанут начисляться с сегодняшнего дня, за неполный период будет начислена часть.',
        )
      : T('Награды перестанут начисляться с сегодняшнего дня, за неполный период будет начислена часть.');
  const stake = (await askToConfirm(T('Завершить стейкинг?'), effect, T('Завершить'))) && engine.stake(id);
  if (!stake) return;
  engine.saveStake({ ...stake, ended: dayNow(), endedAt: Date.now() });
  sheet.close();
  void app.afterDataChange(T('Стейкинг завершён'));
}

/** A new stake on the same terms, with all that the old one came to. */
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
  const plan = planOf(stake);
  fitAll(openSheet({ title: T('Стейкинг'), body: detailMarkup(stake, plan), buttons: buttons(stake, plan) }).body);
}
