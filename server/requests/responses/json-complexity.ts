/** Limits how complex a JSON body may be before it is parsed. */
import { Readable } from 'node:stream';
import type { FastifyInstance } from 'fastify';
import { HttpError } from '../kit/http-error';

/** How deeply arrays and objects may be nested. This and the other limits are far above what any device sends. */
const MAX_DEPTH = 32;
const MAX_VALUES = 20_000;
/**
 * The maximum number of properties in a body. It is lower than the maximum number of values, because the parser needs
 * thirty times as long for a new property name as for a value.
 */
const MAX_PROPERTIES = 4000;

const [QUOTE, BACKSLASH, COMMA, COLON] = Buffer.from('"\\,:');
const [ARRAY_START, ARRAY_END, OBJECT_START, OBJECT_END] = Buffer.from('[]{}');

/**
 * Forwards a body chunk by chunk, and throws as soon as it has too many values, properties or levels. Long texts are
 * parsed quickly, but megabytes of brackets or commas would block the server for many seconds.
 */
async function* checkComplexity(body: Readable): AsyncGenerator<Buffer> {
  let depth = 0;
  let values = 0;
  let properties = 0;
  let isInString = false;
  let isEscaped = false;
  // The connection isn't destroyed on an error, because the error response is still sent on it.
  for await (const chunk of body.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    for (let index = 0; index < chunk.length; index++) {
      const character = chunk[index];
      if (isEscaped) isEscaped = false;
      else if (isInString) {
        if (character === BACKSLASH) isEscaped = true;
        else if (character === QUOTE) isInString = false;
      } else if (character === QUOTE) isInString = true;
      else if (character === ARRAY_END || character === OBJECT_END) depth--;
      else if (character === ARRAY_START || character === OBJECT_START || character === COMMA || character === COLON) {
        if (character === COLON) properties++;
        else values++;
        if (character === ARRAY_START || character === OBJECT_START) depth++;
        if (depth > MAX_DEPTH || values > MAX_VALUES || properties > MAX_PROPERTIES) {
          throw new HttpError(400, 'bad_request', 'The body has more parts than any real one');
        }
      }
    }
    yield chunk;
  }
}

export function limitJsonComplexity(server: FastifyInstance): void {
  server.addHook('preParsing', async ({ headers }, _, body) =>
    /json/i.test(headers['content-type'] ?? '')
      ? Readable.from(checkComplexity(body as Readable), { objectMode: false })
      : body,
  );
}
