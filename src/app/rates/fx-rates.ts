/** What a dollar costs now in each currency that money is shown in. */
import { engine } from '../../diary/engine';
import type { BankRate } from '../../diary/types';
import { longAgo } from '../../foundation/time/age';
import { dayNow, isoDate } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { cb } from '../../market/rates/cb';
import { currency } from '../../market/currency';
import { fx } from '../../market/rates/fx';
import { noteFxError, type RateKind } from './fx-errors';
import { keepHeard } from './heard-word';
import { lastDistance } from './past-rates';

const OFFICIAL_GOOD_FOR = 180 * MINUTE;
const BEST_GOOD_FOR = 15 * MINUTE;
const TRY_AGAIN = 10 * MINUTE;
/** While there is no rate at all, money in that currency can't be shown: each turn of the slow loop, every minute, tries. */
const TRY_UNKNOWN = 0.8 * MINUTE;
/** The bank whose rate the Android app can read by itself. */
const OWN_BANK = { id: 42, name: 'Сбербанк', cur: 'RUB' };

const tried = new Map<string, number>();
for (const back of ['net:online', 'server:conn'] as const) QZ.on(back, () => tried.clear());

function mayTry(name: string, rest: number, force: boolean): boolean {
  if (!force && !longAgo(tried.get(name), rest)) return false;
  tried.set(name, Date.now());
  return true;
}

function bankOf(rate: BankRate | null): number | null {
  const bank = rate?.bank;
  return (typeof bank === 'object' ? bank?.id : bank) ?? null;
}

async function official(code: string, force: boolean): Promise<boolean> {
  const known = engine.fxLive(code).cb;
  // Each day has a rate of its own.
  const old = !known?.value || longAgo(known.ts, OFFICIAL_GOOD_FOR) || isoDate(new Date(known.ts ?? 0)) !== dayNow();
  const rest = known?.value ? TRY_AGAIN : TRY_UNKNOWN;
  if (!(force || old) || !mayTry(`${code}:cb`, rest, force)) return false;
  const today = await cb.today(code);
  const distance = engine.fiatCfg(code).src === 'bestchange' ? await lastDistance(code) : null;
  engine.setFxLive(code, 'cb', { ...today, ...(distance && { beside: today.value * distance }) });
  return true;
}

function keepBest(code: string, best: BankRate): boolean {
  keepHeard();
  engine.setFxLive(code, 'best', { ...best, day: dayNow() });
  QZ.emit('fx', { cur: code, best });
  return true;
}

/** The host's own reading, where the server has none. */
async function fromHost(): Promise<BankRate> {
  const offers = await fx.bestchange(engine.get()?.settings.fxBestMin || 5000);
  return { ...offers, bank: OWN_BANK, at: Date.now() };
}

async function ofExchangers(code: string, force: boolean): Promise<boolean> {
  const { bank } = engine.fiatCfg(code);
  const known = engine.fxLive(code).best;
  const pending = known?.pending === true;
  const rest = !known || pending ? TRY_UNKNOWN : TRY_AGAIN;
  const old = !known || pending || longAgo(known.at ?? known.ts, BEST_GOOD_FOR);
  if (!bank || !(force || old) || !mayTry(`${code}:bc`, rest, force)) return false;
  // The person may pick another bank while the answer is on its way.
  const stillChosen = (): boolean => engine.fiatCfg(code).bank === bank;
  try {
    const best = await currency.bestRate(bank);
    if (!stillChosen()) return false;
    const stored = engine.fxLive(code).best;
    if (!best.pending || !stored?.sell || bankOf(stored) !== bank) return keepBest(code, best);
    // The exchangers are being asked at this moment: the rate known holds on.
    stored.pending = true;
    return false;
  } catch (error) {
    if (!stillChosen()) return false;
    if (code !== 'RUB' || bank !== OWN_BANK.id || !native.available) throw error;
    const read = await fromHost();
    return stillChosen() && keepBest(code, read);
  }
}

const ASK: Readonly<Record<RateKind, (code: string, force: boolean) => Promise<boolean>>> = {
  cb: official,
  best: ofExchangers,
};

async function ask(kind: RateKind, code: string, force: boolean): Promise<boolean> {
  try {
    return await ASK[kind](code, force);
  } catch (error) {
    noteFxError(code, kind, error);
    return false;
  }
}

/** The chosen source first: whether the central bank counts depends on its answer. */
async function refresh(code: string, force: boolean): Promise<boolean> {
  const offered = engine.fiatCfg(code).src === 'bestchange' && (await ask('best', code, force));
  return (engine.fxSrc(code) === 'cbr' && (await ask('cb', code, force))) || offered;
}

/** True when any rate changed, else null. Never fails. */
export async function refreshFx(force = false): Promise<true | null> {
  if (!engine.get()) return null;
  const changed = await Promise.all(engine.fiatCodes().map((code) => refresh(code, force)));
  if (!changed.includes(true)) return null;
  store.save(undefined, true);
  QZ.emit('fx:changed');
  return true;
}
