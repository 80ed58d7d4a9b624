import { app } from '../../app/app';
import { DEVICE_SLEEP_THRESHOLD } from '../../app/keep-waiting';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { waitAtMost } from '../../foundation/time/waiting';

/** So long "Add" waits for a price that the form itself offers, from when the form has asked. */
const PATIENCE = 5000;

/** Ends with the market's answer, and soon without one. */
export function waitBriefly(answer: Promise<unknown>): Promise<void> {
  return waitAtMost(PATIENCE, answer);
}

interface Asked {
  at: EpochMilliseconds;
  answered: Promise<void>;
}

/** By market: an asset's sheet may have asked a moment before its form does. */
const running = new Map<string, Asked>();

function ask(key: string, onTv: boolean): Asked {
  const asked = { at: Date.now(), answered: waitBriefly(onTv ? app.tvTick() : app.askAtOnce(key)) };
  running.set(key, asked);
  void asked.answered.then(() => running.delete(key));
  return asked;
}

/** The markets of the assets that a form shows. What isn't held has no price of now, nor has a coin after a sleep: it is asked for at once. */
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

  /** What is known of its price is of before the form has asked. */
  isAwaited(id: string | undefined): boolean {
    const asked = this.asked.get(id ?? '');
    return asked !== undefined && !((app.prices[id ?? '']?.ts ?? 0) >= asked.at);
  }

  /** Null when none of these had to be asked. */
  waitForPrices(ids: readonly (string | undefined)[]): Promise<unknown> | null {
    const answers = ids.flatMap((id) => this.asked.get(id ?? '')?.answered ?? []);
    return answers.length > 0 ? Promise.all(answers) : null;
  }

  stopWatching(): void {
    for (const end of this.watched.values()) end();
    this.watched.clear();
  }
}
