/** Checks query parameters against a schema before a handler gets them. */
import type { FastifyRequest, FastifySchemaValidationError } from 'fastify';
import { type TProperties, Type } from 'typebox';
import { HttpError } from './http-error';

/** The latest time that a JavaScript `Date` can hold. */
const MAX_EPOCH_MS = 8.64e15;

/** A time in milliseconds since 1970. */
export const EpochMs = Type.Number({ minimum: -MAX_EPOCH_MS, maximum: MAX_EPOCH_MS });
/**
 * An amount in dollars, a duration in milliseconds, an id or a revision number. Values that are too large for exact
 * integers are refused.
 */
export const NonNegativeNumber = Type.Number({ minimum: 0, maximum: Number.MAX_SAFE_INTEGER });
export const CoinSymbol = Type.String({ pattern: '^[A-Z0-9]{1,15}$' });

/**
 * Parameters that hold a market's symbol. They have an error code of their own, because the app handles an unknown
 * market differently from other errors.
 */
const SYMBOL_PARAMETERS = new Set(['s', 'sym']);

function createParameterError(name: string): HttpError {
  return new HttpError(
    400,
    SYMBOL_PARAMETERS.has(name) ? 'bad_symbol' : 'bad_request',
    `The query's "${name}" is missing or wrong`,
  );
}

function toParameterError([error]: FastifySchemaValidationError[]): HttpError {
  return createParameterError(error?.instancePath.slice(1) || String(error?.params['missingProperty']));
}

async function removeEmptyParameters({ query }: FastifyRequest): Promise<void> {
  const fields = query as Record<string, unknown>;
  for (const name of Object.keys(fields)) if (fields[name] === '') delete fields[name];
}

/** Refuses "Infinity", which the schemas accept as a number. */
async function refuseInfinity({ query }: FastifyRequest): Promise<void> {
  const infinite = Object.entries(query as object).find(([, value]) => value === Infinity || value === -Infinity);
  if (infinite) throw createParameterError(infinite[0]);
}

/**
 * Returns the route options that check the query parameters. An empty parameter counts as missing, and a repeated one
 * is refused.
 */
export function createQueryValidationOptions<Fields extends TProperties>(fields: Fields) {
  return {
    schema: { querystring: Type.Object(fields) },
    preValidation: removeEmptyParameters,
    preHandler: refuseInfinity,
    schemaErrorFormatter: toParameterError,
  };
}
