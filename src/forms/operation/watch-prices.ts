import { app } from '../../app/app';
import { DEVICE_SLEEP_THRESHOLD } from '../../app/keep-waiting';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { waitAtMost } from '../../foundation/time/waiting';

/** How long saving waits for a current price, counted from its request. */
const PATIENCE = 5000;

/** Resolves when the request has finished, or after some seconds without an answer. */
export function waitBriefly(answer: Promise<unknown>): Promise<void> {
  return waitAtMost(PATIENCE, answer);
}

interface Asked {
  at: EpochMilliseconds;
  answered: Promise<void>;
}

/** Running requests by market. The form may need a price that the asset's sheet has requested a moment before. */
const running = new Map<string, Asked>();

function ask(key: string, onTv: boolean): Asked {
  const asked = { at: Date.now(), answered: waitBriefly(onTv ? app.tvTick() : app.askAtOnce(key)) };
  running.set(key, asked);
  void asked.answered.then(() => running.delete(key));
  return asked;
}

/**
 * Polls the markets of the assets in an open form. If an asset isn't held, or if its price is older than the device's
 * sleep, the current price is requested at once.
 */
export class WatchedPrices {
  private readonly watched = new Map<string, () => void>();
  private readonly asked = new Map<string, Asked>();

  show(ids: readonly (string | undefined)[]): void {
    for (const id of ids) {
      const asset = engine.asset(id);
      if (!asset || asset.kind !== 'market' || this.watched.has(asset.id)) continue;
      const onTv = engine.isTv(asset);
      const key = onTv ? asset.tv : engine.mk(asset);
      if (!key) continue;
      const known = app.prices[asset.id];
      const isFollowed = onTv || (app.symbolsToPoll().includes(key) && !isOlderThan(known?.ts, DEVICE_SLEEP_THRESHOLD));
      this.watched.set(asset.id, app.watchMarket(key, onTv ? 'tv' : 'ex'));
      const asked = running.get(key) ?? (isFollowed && known ? null : ask(key, onTv));
      if (asked) this.asked.set(asset.id, asked);
    }
  }

  /** Whether the known price is older than the form's request for a new one. */
  isAwaited(id: string | undefined): boolean {
    const asked = this.asked.get(id ?? '');
    return asked !== undefined && !((app.prices[id ?? '']?.ts ?? 0) >= asked.at);
  }

  /** Returns null when no price of these assets had to be requested. */
  waitForPrices(ids: readonly (string | undefined)[]): Promise<unknown> | null {
    const answers = ids.flatMap((id) => this.asked.get(id ?? '')?.answered ?? []);
    return answers.length > 0 ? Promise.all(answers) : null;
  }

  stopWatching(): void {
    for (const end of this.watched.values()) end();
    this.watched.clear();
  }
}
