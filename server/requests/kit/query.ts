/** What a path may be asked: every query is checked by a schema before its handler sees it. */
import type { FastifyRequest, FastifySchemaValidationError } from 'fastify';
import { type TProperties, Type } from 'typebox';
import { HttpError } from './http-error';

/** The last moment that a date can hold. */
const END_OF_TIME = 8.64e15;

/** Milliseconds since the epoch. */
export const EpochMs = Type.Number({ minimum: -END_OF_TIME, maximum: END_OF_TIME });
/** Dollars, milliseconds, a record's id. */
export const NonNegativeNumber = Type.Number({ minimum: 0, maximum: Number.MAX_SAFE_INTEGER });
export const CoinSymbol = Type.String({ pattern: '^[A-Z0-9]{2,15}$' });

/** Clients tell a market that isn't served from any other refusal. */
const SYMBOLS = new Set(['s', 'sym']);

function wrong(name: string): HttpError {
  return new HttpError(
    400,
    SYMBOLS.has(name) ? 'bad_symbol' : 'bad_request',
    `The query's "${name}" is missing or wrong`,
  );
}

function refusalOf([fault]: FastifySchemaValidationError[]): HttpError {
  return wrong(fault?.instancePath.slice(1) || String(fault?.params['missingProperty']));
}

async function dropEmpty({ query }: FastifyRequest): Promise<void> {
  const fields = query as Record<string, unknown>;
  for (const name of Object.keys(fields)) if (fields[name] === '') delete fields[name];
}

/** The schemas read "Infinity" as a number within any bounds. */
async function refuseEndless({ query }: FastifyRequest): Promise<void> {
  const endless = Object.entries(query as object).find(([, value]) => value === Infinity || value === -Infinity);
  if (endless) throw wrong(endless[0]);
}

/** The options of a route whose query has these fields. An empty one counts as missing, a repeated one is refused. */
export function withQuerySchema<Fields extends TProperties>(fields: Fields) {
  return {
    schema: { querystring: Type.Object(fields) },
    preValidation: dropEmpty,
    preHandler: refuseEndless,
    schemaErrorFormatter: refusalOf,
  };
}
