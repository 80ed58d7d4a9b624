import { PortfolioChart } from '../../../charts/widgets/portfolio-chart';
import type { AnalyticsCard } from '../parts/card';
import { getCardCurrency, saveCardSetting } from '../parts/card-settings';

export const portfolioValueCard: AnalyticsCard = {
  id: 'value',
  title: () => 'Динамика портфеля',
  isWide: true,
  build({ id, body, signal }) {
    const chart = new PortfolioChart(body, {
      tall: true,
      cur: () => getCardCurrency(id),
      curPick: (code) => saveCardSetting(id, 'anCardCur', code),
    });
    signal.addEventListener('abort', () => chart.destroy());
    return chart;
  },
};
