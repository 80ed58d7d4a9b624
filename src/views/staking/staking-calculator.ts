/** Shows the expected rewards in the stake form while the user fills it in. */
import { engine } from '../../diary/engine';
import type { Stake } from '../../diary/types';
import { UNIT_TOLERANCE } from '../../diary/figures/shortfalls';
import { hasValidDayFormat } from '../../forms/draft/operation-time';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import {
  formatNumericDate,
  joinWithMiddleDots,
  formatPercentWithTwoDecimals,
  formatUnits,
  formatValueOfUnits,
} from './stake-texts';
import { addDays } from '../../foundation/time/days';

/** Returns the rewards of one whole lock-up period at the current rate, in units of the asset. */
function calculateTermReward(stake: Stake): number {
  const singleTermStake = { ...stake, autoRenew: false, ended: null, vers: [], rates: [] };
  return engine.stakePlan(singleTermStake, addDays(stake.start, stake.term)).earned;
}

function renderLine(label: string, value: string, className = ''): Markup {
  return html`<div class="${className}"><dt>${label}</dt><dd class="num">${value}</dd></div>`;
}

function renderLines(stake: Stake): Markup {
  const { asset } = stake;
  const { pays, next, earned, principal, termEnd } = engine.stakePlan(stake);
  const first = pays[0] ?? next;
  const apy = engine.stakeApy(stake);
  const yearlyReward = principal * apy;
  return html`<dl class="slip stk-slip">${[
    renderLine(
      T('Доход в год'),
      `≈ ${joinWithMiddleDots(formatUnits(yearlyReward, asset), formatValueOfUnits(yearlyReward, asset))}`,
      'stk-year',
    ),
    stake.compound && renderLine(T('Эффективная доходность (APY)'), formatPercentWithTwoDecimals(apy * 100)),
    stake.term > 0 && [
      renderLine(T('Доход за срок'), formatUnits(calculateTermReward(stake), asset)),
      renderLine(T('Блокировка до'), formatNumericDate(termEnd)),
    ],
    first &&
      renderLine(T('Первая выплата'), joinWithMiddleDots(formatNumericDate(first.d), formatUnits(first.q, asset))),
    pays.length > 0 &&
      renderLine(
        T('Уже начислено'),
        joinWithMiddleDots(T('{n} выпл.', { n: pays.length }), formatUnits(earned, asset)),
      ),
  ]}</dl>`;
}

export function renderStakingWarning(text: string): Markup {
  return html`<p class="warnbox">${icon('info')}<span>${text}</span></p>`;
}

export function renderStakingCalculator(stake: Stake, availableUnits: number): Markup {
  if (!(stake.qty > 0 && stake.apr > 0 && hasValidDayFormat(stake.start)))
    return html`<p class="stk-wait">${T('Укажите депозит и процент — здесь появится расчёт дохода.')}</p>`;
  const importDay = engine.get()?.baseline?.d;
  const importNote =
    importDay &&
    stake.start <= importDay &&
    T('Награды по {d} включительно уже есть в количествах из Excel — на счёт зачисляются только следующие.', {
      d: formatNumericDate(importDay),
    });
  const depositWarning =
    stake.qty - availableUnits > UNIT_TOLERANCE &&
    T('Депозит больше, чем есть свободных {t}', { t: engine.asset(stake.asset)?.ticker ?? '' });
  return html`${renderLines(stake)}${importNote && html`<p class="hint">${importNote}</p>`}${depositWarning && renderStakingWarning(depositWarning)}`;
}
