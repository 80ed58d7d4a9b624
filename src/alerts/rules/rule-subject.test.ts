// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { createHost } from '../../../tests/fakes/simulated-host';
import { createCoin } from '../../diary/fixture';
import type { Asset } from '../../diary/types';
import { createDiaryWithHoldings, startAlerts, installFakeClock } from '../fixture';

installFakeClock();

const SHARE = createCoin('T', { sym: null, source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', cat: 'ETH' });
const COIN = createCoin('T', { cat: 'ETH' });

const alert = { type: 'price', asset: 'T', cond: 'above', value: 210, repeat: 'once' } as const;

/**
 * Creates an alert for the asset "T" of one portfolio, and then opens another portfolio in which "T" is a different
 * asset.
 */
async function startWith(first: Asset, other: Asset) {
  const doc = createDiaryWithHoldings();
  doc.assets.push({ ...first });
  const started = await startAlerts(doc, (own) => createHost({ kind: 'android', ...own }));
  const { setCachedRegistry } = await import('../../diary/registry/portfolio-registry');
  setCachedRegistry({ v: 1, current: 'main', list: ['main', 'other'].map((id) => ({ id, name: id, created: 0 })) });
  const rule = started.alerts.saveRule(null, alert);
  const opened = createDiaryWithHoldings([rule]);
  opened.assets.push({ ...other });
  started.engine.set(opened);
  const prices = async (share: number, T: number): Promise<string[]> => {
    started.market.sharePrice = share;
    await started.app.tvTick();
    return started.tick({ T });
  };
  return { ...started, rule, prices };
}

it('an alert keeps watching its own asset if the open portfolio uses the same name for another one', async () => {
  const onShare = await startWith(SHARE, COIN);
  expect([await onShare.prices(200, 300), await onShare.prices(211, 300)]).toEqual([[], ['T: цена 211,00 $']]);
  expect([onShare.alerts.idInOpen(onShare.rule) === 'T', onShare.alerts.chartOf({ alert: onShare.rule.id })]).toEqual([
    false,
    null,
  ]);
  const onCoin = await startWith(COIN, SHARE);
  expect([await onCoin.prices(300, 200), await onCoin.prices(300, 211)]).toEqual([[], ['T: цена 211,00 $']]);
});

it('the native host’s job also watches the asset for which the alert was created', async () => {
  for (const [first, other, sym] of [[SHARE, COIN, undefined] as const, [COIN, SHARE, 'TUSDT'] as const]) {
    const { alerts, asked } = await startWith(first, other);
    alerts.sync();
    const { alerts: told, syms } = JSON.parse(String(asked('syncAlerts').at(-1)));
    expect(syms[told[0].asset]?.sym).toBe(sym);
  }
});

it('an alert follows its asset when the user assigns another instrument to the asset', async () => {
  const { engine, rule, prices } = await startWith(COIN, SHARE);
  const { updateAsset } = await import('../../forms/asset/save-asset');
  const own = createDiaryWithHoldings([rule]);
  own.assets.push({ ...COIN });
  engine.set(own);
  updateAsset({ ...SHARE });
  expect([await prices(200, 300), await prices(211, 300)]).toEqual([[], ['T: цена 211,00 $']]);
});
