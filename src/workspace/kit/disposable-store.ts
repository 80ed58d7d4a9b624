import { runOrLogError } from '../../app/run-or-log-error';

/** Collects the cleanup functions of a part of the page, and runs them when the part is removed. */
export class DisposableStore {
  private readonly cleanups = new Set<() => unknown>();
  private readonly abortController = new AbortController();
  /** Pass this to `addEventListener`, so that the listener is removed when the store is disposed. */
  readonly signal = this.abortController.signal;

  get isDisposed(): boolean {
    return this.signal.aborted;
  }

  /**
   * Adds a cleanup function, or runs it at once if the store is already disposed. The returned function removes the
   * cleanup function without running it.
   */
  add(cleanup: () => unknown): () => void {
    if (this.isDisposed) runOrLogError('workspace', cleanup);
    else this.cleanups.add(cleanup);
    return () => this.cleanups.delete(cleanup);
  }

  /** Creates a store that is disposed together with this one, if it hasn't been disposed earlier. */
  createChild(): DisposableStore {
    const child = new DisposableStore();
    child.add(this.add(() => child.dispose()));
    return child;
  }

  /** Runs a function after a delay, unless the store is disposed before. The returned function cancels it. */
  setTimeout(ms: number, run: () => void): () => void {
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
  dispose(): void {
    if (this.isDisposed) return;
    this.abortController.abort();
    for (const cleanup of [...this.cleanups].toReversed()) runOrLogError('workspace', cleanup);
    this.cleanups.clear();
  }
}
