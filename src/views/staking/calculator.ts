/** The expected rewards of the stake that is being edited. */
import { engine } from '../../diary/engine';
import type { Stake } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { isValidDay } from '../../forms/draft/moment';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { date, joinNonEmpty, formatPercentValue, qty, unitsValueText } from './words';
import { addDays } from '../../foundation/time/days';

/** Returns the rewards of one full term with the current terms. */
function oneTerm(stake: Stake): number {
  const singleTermStake = { ...stake, autoRenew: false, ended: null, vers: [], rates: [] };
  return engine.stakePlan(singleTermStake, addDays(stake.start, stake.term)).earned;
}

function line(label: string, value: string, className = ''): Markup {
  return html`<div class="${className}"><dt>${label}</dt><dd class="num">${value}</dd></div>`;
}

function lines(stake: Stake): Markup {
  const { asset } = stake;
  const { pays, next, earned, termEnd } = engine.stakePlan(stake);
  const first = pays[0] ?? next;
  const apy = engine.stakeApy(stake);
  const yearlyReward = stake.qty * apy;
  return html`<dl class="slip stk-slip">${[
    line(
      T('Доход в год'),
      `≈ ${joinNonEmpty(qty(yearlyReward, asset), unitsValueText(yearlyReward, asset))}`,
      'stk-year',
    ),
    stake.compound && line(T('Эффективная доходность (APY)'), formatPercentValue(apy * 100)),
    stake.term > 0 && [line(T('Доход за срок'), qty(oneTerm(stake), asset)), line(T('Блокировка до'), date(termEnd))],
    first && line(T('Первая выплата'), joinNonEmpty(date(first.d), qty(first.q, asset))),
    pays.length > 0 && line(T('Уже начислено'), joinNonEmpty(T('{n} выпл.', { n: pays.length }), qty(earned, asset))),
  ]}</dl>`;
}

export function renderStakingWarning(text: string): Markup {
  return html`<p class="warnbox">${icon('info')}<span>${text}</span></p>`;
}

export function renderStakingCalculator(stake: Stake, availableUnits: number): Markup {
  if (!(stake.qty > 0 && stake.apr > 0 && isValidDay(stake.start)))
    return html`<p class="stk-wait">${T('Укажите депозит и процент — здесь появится расчёт дохода.')}</p>`;
  const importDay = engine.get()?.baseline?.d;
  const importNote =
    importDay &&
    stake.start <= importDay &&
    T('Награды по {d} включительно уже есть в количествах из Excel — на счёт зачисляются только следующие.', {
      d: date(importDay),
    });
  const depositWarning =
    stake.qty - availableUnits > UNIT_EPSILON &&
    T('Депозит больше, чем есть свободных {t}', { t: engine.asset(stake.asset)?.ticker ?? '' });
  return html`${lines(stake)}${importNote && html`<p class="hint">${importNote}</p>`}${depositWarning && renderStakingWarning(depositWarning)}`;
}
