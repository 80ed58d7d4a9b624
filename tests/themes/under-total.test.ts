/** The line that a theme adds under the total, about today's changes of the assets. */
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { freezePrices } from '../freeze-prices';
import { addHoldings } from './animated-themes';

declare const QZ: Required<Namespace>;

test.each(['wallst', 'football'] as const)(
  '%s: after a pause the line is hidden until today’s change is known, and nothing moves when it appears, although yesterday is closed meanwhile',
  async (skin) => {
    const page = await openInBrowser({ width: 390, skin });
    await addHoldings(page);
    await freezePrices(page);
    const draw = (isKnown: boolean, rise: number) =>
      page.evaluate(
        ([known, change]) => {
          const { app, engine, views } = QZ;
          const [coin] = app.live ? engine.assetRows(app.live).filter(({ asset }) => asset.kind === 'market') : [];
          if (!app.live || !coin) throw new Error('Nothing is held');
          const moved = (ticker: string, by: number) => ({
            ...coin,
            asset: { ...coin.asset, ticker },
            dayPct: by,
            pricePct: by,
          });
          // These names are so long that the newspaper's line needs two rows.
          engine.assetRows = () => [moved('1000SATS', change), moved('1000FLOKI', -change)];
          app.catchingUp = !known;
          views['overview']?.update(app.live);
          const score = document.querySelector<HTMLElement>('#kpi-total :is(.ws-deck, .fb-score)');
          return [document.querySelector('.kpis')?.clientHeight, /\d/.test(score?.innerText ?? '')];
        },
        [isKnown, rise] as const,
      );
    const [height] = await draw(true, 0.1234);
    expect([await draw(false, 0.1234), await draw(false, 0), await draw(true, 0.0567)]).toEqual([
      [height, false],
      [height, false],
      [height, true],
    ]);
  },
);
