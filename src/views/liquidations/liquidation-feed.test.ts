// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { QZ } from '../../foundation/qz';
import { getLiquidationFilter } from '../../market/liquidations/filter';
import { PagedLiquidationFeed } from '../../market/liquidations/paged-feed';
import { renderLiquidationFeed } from './liquidation-feed';

it('the feed calls itself live only while new liquidations can arrive', async () => {
  const request = vi.fn<() => Promise<unknown>>().mockResolvedValue({ items: [], last: 7, total: 0 });
  Object.assign(QZ, { server: { request } });
  const card = document.createElement('section');
  const feed = new PagedLiquidationFeed(getLiquidationFilter(), () => renderLiquidationFeed(card, feed));
  const modes: unknown[] = [];
  const update = async (): Promise<void> => {
    await feed.loadNewRows();
    modes.push(card.querySelector('.liq-mode')?.textContent);
  };
  await feed.load(1);
  await update();
  request.mockRejectedValue(new Error('no connection'));
  await update();
  await update();
  request.mockResolvedValue({ items: [], last: 7 });
  await update();
  const [live, lost] = ['в реальном времени', 'Нет связи с сервером'];
  expect(modes).toEqual([live, live, lost, live]);
});
