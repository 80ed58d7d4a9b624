const TURN_MS = 3;

/** The server has one thread. Long work goes in small steps, and awaits this between them to let others be served. */
export type Pace = () => Promise<void>;

/** When long work began in this turn of the event loop. */
let began: number | undefined;
const waiting: (() => void)[] = [];

function workedMs(): number {
  if (began === undefined) {
    began = performance.now();
    setImmediate(nextTurn);
  }
  return performance.now() - began;
}

/** One goes on in each turn, so that a hundred long jobs delay a short one no more than a single one does. */
function nextTurn(): void {
  began = undefined;
  const goOn = waiting.shift();
  if (!goOn) return;
  workedMs();
  goOn();
}

/** Called when the work begins. It fails once nobody waits for the work any more. */
export function pace(wanted?: AbortSignal): Pace {
  workedMs();
  return async () => {
    if (workedMs() >= TURN_MS) await new Promise<void>((goOn) => waiting.push(goOn));
    wanted?.throwIfAborted();
  };
}
