import type { EventEmitter } from 'node:events';

/** Counts for each key what is on its way, in either direction. */
export class UnderWay {
  private readonly weights = new Map<string, number>();

  of(key: string): number {
    return this.weights.get(key) ?? 0;
  }

  /** Until the request or the answer closes. */
  begin(key: string, message: EventEmitter, weight = 1): void {
    this.weights.set(key, this.of(key) + weight);
    message.once('close', () => {
      const left = this.of(key) - weight;
      if (left > 0) this.weights.set(key, left);
      else this.weights.delete(key);
    });
  }
}
