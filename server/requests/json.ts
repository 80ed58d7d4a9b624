/** How the server reads JSON that anybody may have sent. */
import type { FastifyInstance } from 'fastify';
import { Refusal } from './refusal';

/** Both far above what any device sends. */
const DEEPEST = 32;
const MOST_PARTS = 20_000;

const [QUOTE, BACKSLASH, COMMA] = Buffer.from('"\\,');
const [LIST, LIST_END, RECORD, RECORD_END] = Buffer.from('[]{}');

/**
 * Whether a parser gets through it quickly. A large text is no trouble, but megabytes of brackets or commas would hold
 * everybody else up for many seconds.
 */
function isEasy(json: Buffer): boolean {
  let depth = 0;
  let parts = 0;
  let quoted = false;
  for (let at = 0; at < json.length; at++) {
    const sign = json[at];
    if (quoted) {
      if (sign === BACKSLASH) at++;
      else if (sign === QUOTE) quoted = false;
    } else if (sign === QUOTE) quoted = true;
    else if (sign === LIST_END || sign === RECORD_END) depth--;
    else if (sign === LIST || sign === RECORD || sign === COMMA) {
      if (sign !== COMMA) depth++;
      if (depth > DEEPEST || ++parts > MOST_PARTS) return false;
    }
  }
  return true;
}

export function readJsonWithCare(server: FastifyInstance): void {
  const parse = server.getDefaultJsonParser('error', 'error');
  server.removeContentTypeParser('application/json');
  server.addContentTypeParser<Buffer>('application/json', { parseAs: 'buffer' }, (request, body, done) => {
    if (isEasy(body)) void parse(request, body.toString(), done);
    else done(new Refusal(400, 'bad_request', 'The body has more parts than any real one'));
  });
}
