import { app } from '../../app/app';
import { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { tv } from '../../market/shares/tv';

export function createAssetChart(host: HTMLElement, asset: Asset): AssetChart {
  const sharedOptions = { assetId: asset.id, title: asset.ticker, tf: '4h' };
  const getAveragePrice = (): number | null => engine.avgPrice(asset.id);
  if (!engine.isTv(asset)) {
    const symbol = asset.sym ?? '';
    const source = asset.source && ex.is(asset.source) ? asset.source : DEFAULT_EXCHANGE;
    return new AssetChart(host, {
      ...sharedOptions,
      inst: candles.instrument(source, symbol),
      sym: symbol,
      avg: getAveragePrice,
    });
  }
  const currency = asset.cur || 'USD';
  void app.tvTick();
  return new AssetChart(host, {
    ...sharedOptions,
    inst: candles.instrument('tv', asset.tv ?? ''),
    fmt: (p, like) => tv.fmt({ p, cur: currency }, asset.tvType, like),
    // The average purchase price is in dollars, so it isn't shown on a chart in another currency.
    avg: currency === 'USD' ? getAveragePrice : () => null,
  });
}
