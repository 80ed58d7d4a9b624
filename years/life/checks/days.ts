/** Checks the holdings, prices, value, inflow and income of each day. */
import { SHARES } from '../../world/shares';
import type { ReportedDay } from '../reported-days';
import { EXACT, type Findings } from './findings';

function holdings(findings: Findings, { view, day: { units, prices }, same }: ReportedDay): void {
  for (const [asset, held] of Object.entries(units)) {
    const told = view.a?.[asset];
    findings.figure(`units of ${asset}`, told?.q, held, 1e-6, Math.abs(held) + 1);
    if (Math.abs(held) <= 1e-6) continue;
    findings.figure(`price of ${asset}`, told?.p, prices[asset] ?? 0, same);
    const money = SHARES[asset]?.money;
    const rate = money === 'RUB' ? view.fx : money && view.fxs?.[money];
    if (rate) findings.figure(`a unit of ${asset}`, (told?.p ?? 0) * rate, 1);
  }
}

export function days(findings: Findings, reportedDays: readonly ReportedDay[]): void {
  for (const [place, one] of reportedDays.entries()) {
    const { view, day, money, same, scale } = one;
    const last = reportedDays[place - 1];
    findings.day = day.day;
    holdings(findings, one);
    findings.figure('worth', view.usd, day.worth, same, scale);
    findings.figure(one === reportedDays.at(-1) ? 'roubles now' : 'roubles for a dollar', view.fx, day.roubles, same);
    for (const [code, units] of Object.entries(day.others))
      findings.figure(`${code} for a dollar`, view.fxs?.[code], units, same);
    if (!last) continue;
    findings.figure('money brought in', view.flow, money, same, scale);
    // This compares three figures of the app with each other, since each may differ a little from the reference.
    findings.figure('income', view.pnl, view.usd - last.view.usd - view.flow, EXACT, scale);
  }
}
