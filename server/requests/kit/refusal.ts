import type { RefusalCode } from '../../../src/foundation/network/failure-codes';

/** A refusal with the code by which the client knows what to do. */
export class Refusal extends Error {
  constructor(
    readonly statusCode: number,
    readonly code: RefusalCode,
    message: string,
    /** Further fields of the answer, as `retryAfter`. */
    readonly details: object = {},
  ) {
    super(message);
  }
}

/** Too much comes from there at once: the rest of it isn't even heard, and the device finds no connection for a while. */
export class Flood extends Refusal {}

/** The form in which every refusal is answered. */
export function said(code: RefusalCode, error: string, details: object = {}) {
  return { error, code, ...details };
}

/**
 * The header of an answer that ends its connection. Nothing else ends one after an answer: Node closes it once this one has gone. A
 * proxy that isn't told hands the connection to somebody else, whose entry is lost with it.
 */
export const LAST_HERE = { Connection: 'close' };

export function gone(): Refusal {
  return new Refusal(404, 'not_found', 'It was deleted or hidden, or never was');
}
