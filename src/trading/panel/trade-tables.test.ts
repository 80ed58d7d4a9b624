import { expect, test } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import { createFundedAccount, placeMarketOrder } from '../account/fixture';
import { getFillTooltip } from '../chart/plot/trade-texts';
import type { TradingService } from '../demo/trading-service';
import { renderTradeTables } from './trade-tables';

test('a trade has the same time in the table as on the chart, whatever time zone was chosen', () => {
  engine.set(createDiary()).settings.tz = 'Asia/Tokyo';
  const account = createFundedAccount(1000);
  placeMarketOrder(account, 'buy', 1, 100, { t: Date.UTC(2024, 0, 1, 21, 30) });
  const fill = account.d.fills[0];
  expect(fill && getFillTooltip(fill, String)).toContain('2 янв 06:30');
  const service = { account, formatPriceOfInstrument: (_, price) => `${price} $` } as TradingService;
  expect(String(renderTradeTables(service, 'fills'))).toContain('2 янв 06:30:00');
});
