/** How the server reads JSON that anybody may have sent. */
import type { FastifyInstance } from 'fastify';
import { Refusal } from './refusal';

/** Both far above what any device sends. */
const DEEPEST = 32;
const MOST_PARTS = 20_000;

/**
 * Whether a parser gets through it quickly. A large text is no trouble, but megabytes of brackets or commas would hold
 * everybody else up for many seconds.
 */
export function isEasy(json: string): boolean {
  let depth = 0;
  let parts = 0;
  let quoted = false;
  for (let at = 0; at < json.length; at++) {
    const sign = json[at];
    if (quoted) {
      if (sign === '\\') at++;
      else if (sign === '"') quoted = false;
    } else if (sign === '"') quoted = true;
    else if (sign === ']' || sign === '}') depth--;
    else if (sign === '[' || sign === '{' || sign === ',') {
      if (sign !== ',') depth++;
      if (depth > DEEPEST || ++parts > MOST_PARTS) return false;
    }
  }
  return true;
}

export function readJsonWithCare(server: FastifyInstance): void {
  const parse = server.getDefaultJsonParser('error', 'error');
  server.removeContentTypeParser('application/json');
  server.addContentTypeParser<string>('application/json', { parseAs: 'string' }, (request, body, done) => {
    if (isEasy(body)) void parse(request, body, done);
    else done(new Refusal(400, 'bad_request', 'The body has more parts than any real one'));
  });
}
