/** Limits how complex a JSON body may be before it is parsed. */
import { Readable } from 'node:stream';
import type { FastifyInstance } from 'fastify';
import { HttpError } from '../kit/http-error';

/**
 * All limits are far above what any device sends. A new property name takes the parser thirty times as long as another
 * value.
 */
const DEEPEST = 32;
const MOST_PARTS = 20_000;
const MOST_NAMES = 4000;

const [QUOTE, BACKSLASH, COMMA, COLON] = Buffer.from('"\\,:');
const [LIST, LIST_END, RECORD, RECORD_END] = Buffer.from('[]{}');

/**
 * Forwards a body chunk by chunk, and throws as soon as it has too many values, properties or levels. Long texts are
 * parsed quickly, but megabytes of brackets or commas would block the server for many seconds.
 */
async function* easy(body: Readable): AsyncGenerator<Buffer> {
  let depth = 0;
  let parts = 0;
  let names = 0;
  let quoted = false;
  let escaped = false;
  // The connection isn't destroyed on an error, because the error response is still sent on it.
  for await (const chunk of body.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    for (let at = 0; at < chunk.length; at++) {
      const sign = chunk[at];
      if (escaped) escaped = false;
      else if (quoted) {
        if (sign === BACKSLASH) escaped = true;
        else if (sign === QUOTE) quoted = false;
      } else if (sign === QUOTE) quoted = true;
      else if (sign === LIST_END || sign === RECORD_END) depth--;
      else if (sign === LIST || sign === RECORD || sign === COMMA || sign === COLON) {
        if (sign === COLON) names++;
        else parts++;
        if (sign === LIST || sign === RECORD) depth++;
        if (depth > DEEPEST || parts > MOST_PARTS || names > MOST_NAMES) {
          throw new HttpError(400, 'bad_request', 'The body has more parts than any real one');
        }
      }
    }
    yield chunk;
  }
}

export function limitJsonComplexity(server: FastifyInstance): void {
  server.addHook('preParsing', async ({ headers }, _, body) =>
    /json/i.test(headers['content-type'] ?? '') ? Readable.from(easy(body as Readable), { objectMode: false }) : body,
  );
}
