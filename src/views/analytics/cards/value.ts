/** The portfolio's value over time. */
import { PortfolioChart } from '../../../charts/widgets/portfolio-chart';
import type { Card } from '../parts/card';
import { cardCur, chooseFor } from '../parts/choices';

export const value: Card = {
  id: 'value',
  title: () => 'Динамика портфеля',
  wide: true,
  build({ id, body, signal }) {
    const widget = new PortfolioChart(body, {
      tall: true,
      cur: () => cardCur(id),
      curPick: (code) => chooseFor(id, 'anCardCur', code),
    });
    signal.addEventListener('abort', () => widget.destroy());
    return widget;
  },
};
