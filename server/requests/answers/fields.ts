import type { RequestListener } from 'node:http';
import { CLOSE_CONNECTION, errorBody } from '../kit/refusal';

/** Of a query, and of a head; far above what any device sends. Thousands take milliseconds, and ten times their memory. */
export const MOST_FIELDS = 100;

/** Refuses a request with more before anything is made of it. */
export function withFewFields(answer: RequestListener): RequestListener {
  return (request, response) => {
    const { url = '', rawHeaders } = request;
    if (rawHeaders.length <= 2 * MOST_FIELDS && url.split('&', MOST_FIELDS + 1).length <= MOST_FIELDS)
      return answer(request, response);
    const headers = { 'Content-Type': 'application/json; charset=utf-8', ...CLOSE_CONNECTION };
    response
      .writeHead(400, headers)
      .end(JSON.stringify(errorBody('bad_request', 'The request has more fields than any real one')));
  };
}
