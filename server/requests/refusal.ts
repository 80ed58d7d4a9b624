/** A refusal with the code by which the client knows what to do. */
export class Refusal extends Error {
  constructor(
    readonly statusCode: number,
    readonly code: string,
    message: string,
    /** Further fields of the answer, as `retryAfter`. */
    readonly details: object = {},
  ) {
    super(message);
  }
}

export function gone(): Refusal {
  return new Refusal(404, 'not_found', 'It was deleted or hidden, or never was');
}
