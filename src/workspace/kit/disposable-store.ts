import { attempt } from '../../app/attempt';

/** What has to be undone when something leaves the screen. Whatever starts adds itself. */
export class DisposableStore {
  private readonly undos = new Set<() => unknown>();
  private readonly listening = new AbortController();
  /** For `addEventListener`. */
  readonly signal = this.listening.signal;

  get ended(): boolean {
    return this.signal.aborted;
  }

  /** The answered function takes it off the list, for what has ended by itself. */
  add(undo: () => unknown): () => void {
    if (this.ended) attempt('workspace', undo);
    else this.undos.add(undo);
    return () => this.undos.delete(undo);
  }

  /** Ends with this one, or sooner. */
  child(): DisposableStore {
    const child = new DisposableStore();
    child.add(this.add(() => child.end()));
    return child;
  }

  /** The answered function calls it off. */
  after(ms: number, run: () => void): () => void {
    const timer = setTimeout(() => {
      forget();
      run();
    }, ms);
    const forget = this.add(() => clearTimeout(timer));
    return () => {
      forget();
      clearTimeout(timer);
    };
  }

  /** The last begun goes first; a step that throws spares none of the others. */
  end(): void {
    if (this.ended) return;
    this.listening.abort();
    for (const undo of [...this.undos].toReversed()) attempt('workspace', undo);
    this.undos.clear();
  }
}
