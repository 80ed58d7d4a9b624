/** Checks the holdings, prices, value, inflow and income of each day. */
import { LISTED_ASSETS } from '../../world/listed-assets';
import type { ReportedDay } from '../reported-days';
import { ROUNDING_TOLERANCE, type Findings } from './findings';

/**
 * Goes through the reference's holdings, so an asset that only the app has isn't compared here.
 * Expects `findings.day` to be set already.
 */
function checkHoldings(findings: Findings, { view, day: { units, prices }, same }: ReportedDay): void {
  for (const [asset, held] of Object.entries(units)) {
    const told = view.a?.[asset];
    findings.check(`units of ${asset}`, told?.q, held, 1e-6, Math.abs(held) + 1);
    // With practically nothing held, the app may have no entry for the asset, so its price isn't
    // compared.
    if (Math.abs(held) <= 1e-6) continue;
    findings.check(`price of ${asset}`, told?.p, prices[asset] ?? 0, same);
    const money = LISTED_ASSETS[asset]?.money;
    const rate = money === 'RUB' ? view.fx : money && view.fxs?.[money];
    // The price is in dollars and the rate is units per dollar, so their product must be 1: at 80
    // roubles for a dollar, a rouble must cost 0.0125.
    if (rate) findings.check(`a unit of ${asset}`, (told?.p ?? 0) * rate, 1);
  }
}

/**
 * `Findings` keeps only the first difference, so holdings and prices are checked before the value
 * that results from them.
 */
export function checkDays(findings: Findings, reportedDays: readonly ReportedDay[]): void {
  for (const [place, one] of reportedDays.entries()) {
    const { view, day, money, same, scale } = one;
    const last = reportedDays[place - 1];
    findings.day = day.day;
    checkHoldings(findings, one);
    findings.check('worth', view.usd, day.worth, same, scale);
    findings.check(one === reportedDays.at(-1) ? 'roubles now' : 'roubles for a dollar', view.fx, day.roubles, same);
    for (const [code, units] of Object.entries(day.others))
      findings.check(`${code} for a dollar`, view.fxs?.[code], units, same);
    // The first day has no day before it from which its income could be computed.
    if (!last) continue;
    findings.check('money brought in', view.flow, money, same, scale);
    // This compares three figures of the app with each other, since each may differ a little from the reference.
    findings.check('income', view.pnl, view.usd - last.view.usd - view.flow, ROUNDING_TOLERANCE, scale);
  }
}
