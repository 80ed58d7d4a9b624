/** While the app is open, the open portfolio follows its account by itself. */
import { app } from '../../app/app';
import { mayActByItself } from '../../app/by-itself';
import { on } from '../../foundation/bus';
import { longAgo } from '../../foundation/time/age';
import { MINUTE, SECOND } from '../../foundation/time/durations';
import { quietly } from '../../foundation/time/waiting';
import { retired } from '../link/exchanges';
import { link } from '../link/link';
import { keyFor } from '../vault/keys';
import { busy, isHalted, stopOthers, sync } from './sync';

/** The least time since the last sync, good or failed. */
export const EVERY = 5 * MINUTE;
const AFTER_MS = { start: 2500, 'portfolio:changed': 300, 'win:resume': 1500 };

let timer: ReturnType<typeof setTimeout> | undefined;

export function stop(): void {
  clearTimeout(timer);
}

/** One turn. A failure is shown by the connection's card alone. */
export function auto(): void {
  stop();
  timer = setTimeout(auto, MINUTE);
  const of = link();
  if (!of || busy() || app.paused || app.background() || retired(of.ex)) return;
  if (isHalted(of) || (of.err === 'nokey' && !keyFor(of))) return;
  if (!longAgo(of.lastOk, EVERY) || !longAgo(of.errAt, EVERY)) return;
  if (mayActByItself()) return quietly(sync());
  stop();
  timer = setTimeout(auto, SECOND);
}

export function start(): void {
  on('portfolio:changed', stopOthers);
  for (const event of ['portfolio:changed', 'win:resume'] as const) on(event, () => setTimeout(auto, AFTER_MS[event]));
  setTimeout(auto, AFTER_MS.start);
}
