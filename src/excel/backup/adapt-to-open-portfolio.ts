/** Prepares the backup of a single portfolio to replace the open one, even if it was made of another portfolio. */
import { pf } from '../../app/pf';
import { listExchangerQuotes } from '../../diary/rates/exchanger-history';
import { copyAppData, pickPortfolioSettings } from '../../diary/registry/data-ownership';
import { DEFAULT_PORTFOLIO_ID } from '../../diary/registry/portfolio-registry';
import type { Diary } from '../../diary/types';
import { isRecord, arrayOrEmpty } from '../../foundation/type-guards';

const alertsOf = ({ alerts }: Diary): Record<string, unknown>[] => arrayOrEmpty(alerts).filter(isRecord);

/**
 * Only the open portfolio is replaced. The portfolio's name and the settings of the whole app stay as they are on this
 * device.
 */
function besideOthers(db: Diary, open: Diary): Diary {
  const into = { ...db, settings: pickPortfolioSettings(db.settings) as Diary['settings'] };
  copyAppData(open, into);
  const { settings } = into;
  settings.portfolioName = pf.entry(pf.current())?.name ?? settings.portfolioName;
  // Exchange rates of past days are valid for every portfolio, so those of the backup are added.
  settings.heard = listExchangerQuotes(db.settings);
  settings.ratesBefore = { ...db.settings.ratesBefore, ...open.settings.ratesBefore };
  return into;
}

/** Returns the backup's diary with the id, the name and the app settings of the open portfolio. */
export function adaptToOpenPortfolio(db: Diary, open: Diary | null): Diary {
  const [id, former] = [pf.current(), db.pfId ?? DEFAULT_PORTFOLIO_ID];
  // Alerts on the value of the backup's portfolio now watch the open portfolio.
  const alerts = alertsOf(db).map((rule) => (rule['pf'] === former ? { ...rule, pf: id } : rule));
  if (!open || pf.count() < 2) return { ...db, pfId: id, alerts };
  const known = alertsOf(open);
  // The backup's own portfolio may still exist here with alerts of the same ids, so the added alerts get new ones.
  const brought = alerts
    .filter((rule) => rule['pf'] === id)
    .map((rule) => (id === former ? rule : { ...rule, id: `${String(rule['id'])}-${id}` }))
    .filter((rule) => known.every((one) => one['id'] !== rule['id']));
  return { ...besideOthers(db, open), pfId: id, alerts: [...known, ...brought] };
}
