import { app } from '../../app/app';
import { DEVICE_SLEEP_THRESHOLD } from '../../app/keep-waiting';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { waitAtMost } from '../../foundation/time/waiting';

/** How long saving a form waits for a requested price, counted from the request. */
const PRICE_TIMEOUT_MS = 5000;

/** Resolves when the request has finished, or after some seconds without an answer. */
export function waitForPriceOrTimeout(request: Promise<unknown>): Promise<void> {
  return waitAtMost(PRICE_TIMEOUT_MS, request);
}

interface RunningPriceRequest {
  at: EpochMilliseconds;
  answered: Promise<void>;
}

/**
 * Running price requests by market. They are shared, because a form may need a price that the asset's sheet has
 * requested a moment before.
 */
const runningRequests = new Map<string, RunningPriceRequest>();

function requestPrice(key: string, isOnTradingView: boolean): RunningPriceRequest {
  const request = {
    at: Date.now(),
    answered: waitForPriceOrTimeout(isOnTradingView ? app.tvTick() : app.askAtOnce(key)),
  };
  runningRequests.set(key, request);
  void request.answered.then(() => runningRequests.delete(key));
  return request;
}

/**
 * Polls the markets of the assets that an open form or sheet shows. The current price is requested at once if none is
 * known. On a crypto exchange, it is also requested if the market wasn't polled before, or if the price is so old that
 * the device has probably slept since.
 */
export class AssetPricePoller {
  private readonly unsubscribers = new Map<string, () => void>();
  private readonly requests = new Map<string, RunningPriceRequest>();

  watchAssets(assetIds: readonly (string | undefined)[]): void {
    for (const id of assetIds) {
      const asset = engine.asset(id);
      if (!asset || asset.kind !== 'market' || this.unsubscribers.has(asset.id)) continue;
      const isOnTradingView = engine.isTv(asset);
      const key = isOnTradingView ? asset.tv : engine.mk(asset);
      if (!key) continue;
      const storedPrice = app.prices[asset.id];
      const isFollowed =
        isOnTradingView || (app.symbolsToPoll().includes(key) && !isOlderThan(storedPrice?.ts, DEVICE_SLEEP_THRESHOLD));
      this.unsubscribers.set(asset.id, app.watchMarket(key, isOnTradingView ? 'tv' : 'ex'));
      const request =
        runningRequests.get(key) ?? (isFollowed && storedPrice ? null : requestPrice(key, isOnTradingView));
      if (request) this.requests.set(asset.id, request);
    }
  }

  /** Whether a newer price was requested and hasn't arrived yet. */
  isWaitingForPrice(assetId: string | undefined): boolean {
    const request = this.requests.get(assetId ?? '');
    return request !== undefined && !((app.prices[assetId ?? '']?.ts ?? 0) >= request.at);
  }

  /**
   * Resolves when the requested prices of these assets have arrived, or after some seconds. Returns null if none had to
   * be requested.
   */
  waitForPrices(assetIds: readonly (string | undefined)[]): Promise<unknown> | null {
    const pendingRequests = assetIds.flatMap((id) => this.requests.get(id ?? '')?.answered ?? []);
    return pendingRequests.length > 0 ? Promise.all(pendingRequests) : null;
  }

  stopWatching(): void {
    for (const unsubscribe of this.unsubscribers.values()) unsubscribe();
    this.unsubscribers.clear();
  }
}
