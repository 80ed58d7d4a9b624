const TURN_MS = 8;

/** The server has one thread. Long work goes in small steps, and awaits this between them to let others be served. */
export type Pace = () => Promise<void>;

/** When the long work of this turn of the event loop began. */
let began: number | undefined;
const waiting: (() => void)[] = [];

/** One in each turn, so that a hundred long jobs delay a short one no more than a single one does. */
function goOn(): void {
  began = performance.now();
  waiting.shift()?.();
  setImmediate(waiting.length > 0 ? goOn : rest);
}

function rest(): void {
  if (waiting.length > 0) return goOn();
  began = undefined;
}

export function pace(): Pace {
  return async () => {
    if (began === undefined) {
      began = performance.now();
      setImmediate(rest);
    }
    if (performance.now() - began >= TURN_MS) await new Promise<void>((go) => waiting.push(go));
  };
}
