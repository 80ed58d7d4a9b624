import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { LedgerState, Ms } from '../../diary/types';
import { missingBuiltins } from './built-in';
import type { Draft, Ground } from './draft';
import { priceOn } from './market-price';
import { happensAt, isDay, type When } from './moment';
import { dayNow } from '../../foundation/time/days';

/** Finds the holdings before an operation, and keeps them while its minute and the diary stay the same. */
export class Grounds {
  private key = '';
  private before: LedgerState | null = null;

  constructor(
    private readonly opened: When & { t?: Ms },
    private readonly edited?: Ground['edited'],
  ) {}

  at(draft: Draft): Ground {
    const doc = engine.get();
    if (!doc) throw new Error('No diary is open');
    const now = Date.now();
    const d = isDay(draft.d) ? draft.d : dayNow();
    const at = happensAt({ d, time: draft.time }, now, this.opened);
    return {
      doc,
      now,
      at,
      fund: engine.fundName(),
      catsOn: app.categoriesOn(),
      builtins: missingBuiltins(),
      before: this.holdings(d, at),
      price: (id) => priceOn(d, id),
      edited: this.edited,
    };
  }

  private holdings(d: string, t: Ms): LedgerState {
    const key = `${d}|${Math.floor(t / 60_000)}|${engine.rev()}`;
    if (!this.before || key !== this.key) this.before = engine.stateBefore({ id: this.edited?.stored.id, d, t });
    this.key = key;
    return this.before;
  }
}
