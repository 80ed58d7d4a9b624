/** Simulates the list of staking and savings products on MEXC's website. */
import { listPairsOnExchange } from '../coins';
import { createJsonResponse, type SimulatedService } from '../service';
import { createSeededRandomSource } from '../random';

const TERMS = [0, 14, 30, 90];
const MAX_COINS = 24;

function createProducts(currency: string, now: number) {
  const random = createSeededRandomSource(`earn/${currency}`);
  const flexible = 0.5 + random() * 5;
  // Rates change every month.
  const change = 0.9 + createSeededRandomSource(`earn/${currency}/${new Date(now).toISOString().slice(0, 7)}`)() * 0.2;
  return TERMS.filter((days) => days === 0 || random() > 0.45).map((days, i) => {
    const baseApr = Math.round(flexible * change * (1 + days / 60) * 100) / 100;
    return {
      financialId: `${currency}-${days}-${i}`,
      currency,
      financialType: days === 0 ? 'FLEXIBLE' : 'FIXED',
      investPeriodType: days === 0 ? 'FLEXIBLE' : 'FIXED',
      fixedInvestPeriodCount: days || null,
      baseApr: String(baseApr),
      subsidyApr: random() > 0.75 ? '1.5' : null,
      minPledgeQuantity: '0.001',
      perPledgeMaxQuantity: random() > 0.6 ? '100000' : null,
      memberType: days === 14 && random() > 0.5 ? 'EFTD' : 'ALL',
      soldOut: days > 0 && random() > 0.8,
    };
  });
}

export const mexcEarnSite: SimulatedService = ({ path, now }) => {
  if (path !== '/api/financialactivity/financial/products/list/V2') return undefined;
  const coins = ['USDT', ...new Set(listPairsOnExchange('mexc').map(({ base }) => base))].slice(0, MAX_COINS);
  return createJsonResponse({
    code: 0,
    msg: null,
    data: coins.map((currency) => ({ currency, financialProductList: createProducts(currency, now) })),
  });
};
