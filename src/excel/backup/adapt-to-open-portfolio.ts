/** Prepares the backup of a single portfolio to replace the open one, even if it was made of another portfolio. */
import { pf } from '../../app/pf';
import { listExchangerQuotes } from '../../diary/rates/exchanger-history';
import { copyAppWideData, pickPortfolioSettings } from '../../diary/registry/data-ownership';
import { DEFAULT_PORTFOLIO_ID } from '../../diary/registry/portfolio-registry';
import type { Diary } from '../../diary/types';
import { isRecord, arrayOrEmpty } from '../../foundation/type-guards';

const getAlerts = ({ alerts }: Diary): Record<string, unknown>[] => arrayOrEmpty(alerts).filter(isRecord);

/**
 * Returns the restored diary with the open portfolio's name and this device's app settings, because the backup replaces
 * only one portfolio.
 */
function keepAppDataOfOpenDiary(restored: Diary, openDiary: Diary): Diary {
  const adapted = { ...restored, settings: pickPortfolioSettings(restored.settings) as Diary['settings'] };
  copyAppWideData(openDiary, adapted);
  const { settings } = adapted;
  settings.portfolioName = pf.entry(pf.current())?.name ?? settings.portfolioName;
  // Exchange rates of past days are valid for every portfolio, so those of the backup are added.
  settings.heard = listExchangerQuotes(restored.settings);
  settings.ratesBefore = { ...restored.settings.ratesBefore, ...openDiary.settings.ratesBefore };
  return adapted;
}

/**
 * Returns the backup's diary with the id of the open portfolio. If this device has several portfolios, the open
 * portfolio's name and this device's app settings and alerts are kept, too.
 */
export function adaptBackupToOpenPortfolio(restored: Diary, openDiary: Diary | null): Diary {
  const [id, filePortfolioId] = [pf.current(), restored.pfId ?? DEFAULT_PORTFOLIO_ID];
  // Alerts on the value of the backup's portfolio now watch the open portfolio.
  const alerts = getAlerts(restored).map((rule) => (rule['pf'] === filePortfolioId ? { ...rule, pf: id } : rule));
  if (!openDiary || pf.count() < 2) return { ...restored, pfId: id, alerts };
  const existingAlerts = getAlerts(openDiary);
  // The backup's own portfolio may still exist here with alerts of the same ids, so the added alerts get new ones.
  const addedAlerts = alerts
    .filter((rule) => rule['pf'] === id)
    .map((rule) => (id === filePortfolioId ? rule : { ...rule, id: `${String(rule['id'])}-${id}` }))
    .filter((rule) => existingAlerts.every((one) => one['id'] !== rule['id']));
  return { ...keepAppDataOfOpenDiary(restored, openDiary), pfId: id, alerts: [...existingAlerts, ...addedAlerts] };
}
