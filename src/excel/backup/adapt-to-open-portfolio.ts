/** A file of one portfolio goes into the one that is open, whichever it was made of. */
import { pf } from '../../app/pf';
import { listExchangerQuotes } from '../../diary/rates/exchanger-history';
import { copyAppData, pickPortfolioSettings } from '../../diary/registry/data-ownership';
import { DEFAULT_PORTFOLIO_ID } from '../../diary/registry/portfolio-registry';
import type { Diary } from '../../diary/types';
import { isRecord, arrayOrEmpty } from '../../foundation/type-guards';

const alertsOf = ({ alerts }: Diary): Record<string, unknown>[] => arrayOrEmpty(alerts).filter(isRecord);

/** The person was told that only this portfolio is replaced: what is the app's stays, and so does the name. */
function besideOthers(db: Diary, open: Diary): Diary {
  const into = { ...db, settings: pickPortfolioSettings(db.settings) as Diary['settings'] };
  copyAppData(open, into);
  const { settings } = into;
  settings.portfolioName = pf.entry(pf.current())?.name ?? settings.portfolioName;
  // What a dollar cost on the days of the file is true for everybody.
  settings.heard = listExchangerQuotes(db.settings);
  settings.ratesBefore = { ...db.settings.ratesBefore, ...open.settings.ratesBefore };
  return into;
}

export function adaptToOpenPortfolio(db: Diary, open: Diary | null): Diary {
  const [id, former] = [pf.current(), db.pfId ?? DEFAULT_PORTFOLIO_ID];
  // An alert on the portfolio's value goes with it.
  const alerts = alertsOf(db).map((rule) => (rule['pf'] === former ? { ...rule, pf: id } : rule));
  if (!open || pf.count() < 2) return { ...db, pfId: id, alerts };
  const known = alertsOf(open);
  // The file's own portfolio may still be here, with the same rules on that.
  const brought = alerts
    .filter((rule) => rule['pf'] === id)
    .map((rule) => (id === former ? rule : { ...rule, id: `${String(rule['id'])}-${id}` }))
    .filter((rule) => known.every((one) => one['id'] !== rule['id']));
  return { ...besideOthers(db, open), pfId: id, alerts: [...known, ...brought] };
}
