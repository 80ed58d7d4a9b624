import { attempt } from '../../app/attempt';

/** Collects the cleanup functions of a part of the page, and runs them when the part is removed. */
export class DisposableStore {
  private readonly undos = new Set<() => unknown>();
  private readonly listening = new AbortController();
  /** Pass this to `addEventListener`, so that the listener is removed with the store. */
  readonly signal = this.listening.signal;

  get ended(): boolean {
    return this.signal.aborted;
  }

  /** Adds a cleanup function. The returned function removes it again without running it. */
  add(cleanup: () => unknown): () => void {
    if (this.ended) attempt('workspace', cleanup);
    else this.undos.add(cleanup);
    return () => this.undos.delete(cleanup);
  }

  /** Creates a store that is disposed with this one or earlier. */
  child(): DisposableStore {
    const child = new DisposableStore();
    child.add(this.add(() => child.end()));
    return child;
  }

  /** Runs a function after a delay, unless the store is disposed before. The returned function cancels it. */
  after(ms: number, run: () => void): () => void {
    const timer = setTimeout(() => {
      removeCleanup();
      run();
    }, ms);
    const removeCleanup = this.add(() => clearTimeout(timer));
    return () => {
      removeCleanup();
      clearTimeout(timer);
    };
  }

  /** Runs all cleanup functions, the last added first. An error in one doesn't stop the others. */
  end(): void {
    if (this.ended) return;
    this.listening.abort();
    for (const cleanup of [...this.undos].toReversed()) attempt('workspace', cleanup);
    this.undos.clear();
  }
}
