/**
 * Measures how long it takes to draw the shareable card of a trade in several themes, after its pictures are loaded.
 * One pixel is read, so that the browser's painting is included.
 */
import { createDiary, createOperation } from '../../src/diary/fixture';
import type { Namespace } from '../../src/foundation/qz';
import { measure } from '../measure';
import { runInBuiltPage } from '../built-page';

declare const QZ: Required<Namespace>;

const LIMIT_MS = 100;
const SKINS = ['spb', 'football', 'autumn', 'winter', 'wallst', 'standard'];

await runInBuiltPage(async (open) => {
  const page = await open();
  const sales = [120, 80].map((price) =>
    createOperation('2024-03-05', 'sell', { asset: 'BTC', qty: 1, price, fund: 'ext' }),
  );
  const ops = [createOperation('2024-03-01', 'buy', { asset: 'BTC', qty: 2, price: 100, fund: 'ext' }), ...sales];
  await page.evaluate((doc) => {
    QZ.engine.set(doc);
    // The animated theme is paused under an open sheet, as it is when the card is shown.
    QZ.ui.sheet({ title: 'bench' });
  }, createDiary({ ops }));

  for (const skin of SKINS) {
    const cards = await page.evaluateHandle(
      async ([id = '', ...sold]) => {
        if (QZ.cond.seasonal(id)) QZ.cond.season = () => id as 'winter';
        QZ.app.setSkin(id);
        const data = sold.flatMap((sale) => QZ.forms.tradeCardData?.(sale) ?? []);
        return Promise.all(data.map(async (each) => ({ data: each, pictures: await QZ.forms.tradeCardLocal?.(each) })));
      },
      [skin, ...sales.map(({ id }) => id)],
    );
    for (const [side, name] of ['a gain', 'a loss'].entries()) {
      const draw = (): Promise<void> =>
        cards.evaluate((both, at) => {
          const card = both[at];
          if (card) QZ.card.draw(card.data, card.pictures).getContext('2d')?.getImageData(0, 0, 1, 1);
        }, side);
      await measure(`card of ${name}, ${skin}`, draw, { limit: LIMIT_MS });
    }
  }
});
