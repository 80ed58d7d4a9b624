/** The sheet with the details of a stake, from which the user can edit, end or renew it. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Operation, Stake, StakePlan } from '../../diary/types';
import { isManualEntryLocked, refuseManualEntryIfLocked } from '../../forms/manual-entry';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../foundation/ui/sheets/sheets';
import { renderStakeDetails } from './stake-details-markup';
import { openStakeForm } from './stake-form';
import { findOperationEmptyingRunningStake, getStakeRewardsAndStatus } from './stake-holdings';
import { formatNumericDate } from './stake-texts';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { fitMarkedTexts } from '../../foundation/ui/fit-text';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { addDays, getToday } from '../../foundation/time/days';

type StakeEnd = Pick<Stake, 'ended' | 'endedAt'>;

const createEndNow = (): StakeEnd => ({ ended: getToday(), endedAt: Date.now() });

/**
 * Asks whether the stake ended today or on the day when its last units left the portfolio. Only the user knows, because
 * the stake may have continued elsewhere. Resolves to null if the user cancels.
 */
function askForEndDay(depletingOperation: Operation): Promise<StakeEnd | null> {
  return new Promise((resolve) => {
    const createButton = (text: string, getEnd: () => StakeEnd | null, cls = ''): SheetButton => ({
      text,
      cls,
      onClick(sheet) {
        resolve(getEnd());
        sheet.close();
      },
    });
    openSheet({
      title: T('Завершить стейкинг?'),
      cls: 'confirm-sheet',
      body: html`<p class="sub">${T('Выберите день, когда он закончился. Начисленное после этого дня уйдёт из истории.')}</p>`,
      buttons: [
        createButton(T('Отмена'), () => null),
        createButton(T('Сегодня'), createEndNow),
        // The stake ends right before the operation that used up its asset. The day is stored as the user's choice, so
        // it remains if the operation is deleted and entered again.
        createButton(
          formatNumericDate(depletingOperation.d),
          () => ({ ended: depletingOperation.d, endedAt: depletingOperation.t - 1 }),
          'primary',
        ),
      ],
      onClose: () => resolve(null),
    });
  });
}

async function confirmEnd({ autoRenew }: Stake, plan: StakePlan): Promise<StakeEnd | null> {
  const explanation =
    plan.status === 'locked' && !autoRenew
      ? T(
          'Срок блокировки ещё не закончился. Награды перестанут начисляться с сегодняшнего дня, за неполный период будет начислена часть.',
        )
      : T('Награды перестанут начисляться с сегодняшнего дня, за неполный период будет начислена часть.');
  return (await askToConfirm(T('Завершить стейкинг?'), explanation, T('Завершить'))) ? createEndNow() : null;
}

async function endStake(stake: Stake, plan: StakePlan, sheet: Sheet): Promise<void> {
  if (refuseManualEntryIfLocked()) return;
  const depletingOperation = findOperationEmptyingRunningStake(stake);
  const stakeEnd = await (depletingOperation ? askForEndDay(depletingOperation) : confirmEnd(stake, plan));
  const currentStake = stakeEnd && engine.stake(stake.id);
  if (!currentStake) return;
  engine.saveStake({ ...currentStake, ...stakeEnd });
  sheet.close();
  void app.afterDataChange(T('Стейкинг завершён'));
}

/**
 * Opens the form for a new stake with the same terms. If the old stake had compound interest, its rewards are added to
 * the new deposit. The new stake starts when the old one ended, or today if its term would be over already.
 */
function renewStake(stake: Stake, plan: StakePlan): void {
  const { asset, apr, term, payout, every, compound, autoRenew, note } = stake;
  const today = getToday();
  const end = engine.stakeEndDay(stake, plan) ?? today;
  const start = addDays(end, term) > today ? end : today;
  openStakeForm(null, { asset, qty: plan.principal, apr, term, payout, every, compound, autoRenew, note, start });
}

function closeAndRun(action: () => void): SheetButton['onClick'] {
  return (sheet) => {
    sheet.close();
    action();
  };
}

function createButtons(stake: Stake, plan: StakePlan): SheetButton[] {
  if (isManualEntryLocked()) return [];
  const editButton = { text: T('Изменить'), icon: 'edit', onClick: closeAndRun(() => openStakeForm(stake)) };
  if (plan.status !== 'ended')
    return [
      editButton,
      { text: T('Завершить'), cls: 'primary', icon: 'check', onClick: (sheet) => void endStake(stake, plan, sheet) },
    ];
  if (!(stake.term > 0)) return [editButton];
  return [
    editButton,
    { text: T('Продлить'), cls: 'primary', icon: 'refresh', onClick: closeAndRun(() => renewStake(stake, plan)) },
  ];
}

/** Opens the sheet with a stake's terms and rewards. Does nothing if the stake doesn't exist. */
export function openStakeDetails(stakeId: string): void {
  const stake = engine.stake(stakeId);
  if (!stake) return;
  const plan = getStakeRewardsAndStatus(stake);
  fitMarkedTexts(
    openSheet({ title: T('Стейкинг'), body: renderStakeDetails(stake, plan), buttons: createButtons(stake, plan) })
      .body,
  );
}
