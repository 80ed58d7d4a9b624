/**
 * Replaces the browser's `crypto`. Its random bytes come from a seed, so that each run is the same. Encryption takes
 * real time, so the simulated clock waits for it.
 */
import type { SimulatedClock } from '../life/simulated-clock';

export function createSeededCrypto(chance: () => number, clock: SimulatedClock): object {
  const getRandomValues = <Bytes extends Uint8Array>(bytes: Bytes): Bytes => {
    for (const place of bytes.keys()) bytes[place] = Math.floor(chance() * 256);
    return bytes;
  };
  const subtle = new Proxy(crypto.subtle, {
    get(real, name: keyof SubtleCrypto) {
      return (...given: unknown[]) =>
        clock.waitForRealWork((real[name] as (...all: unknown[]) => Promise<unknown>).apply(real, given));
    },
  });
  const randomUUID = (): string => {
    const hex = Buffer.from(getRandomValues(new Uint8Array(16))).toString('hex');
    return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-a${hex.slice(17, 20)}-${hex.slice(20)}`;
  };
  return { getRandomValues, randomUUID, subtle };
}
