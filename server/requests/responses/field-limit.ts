import type { RequestListener } from 'node:http';
import { CLOSE_CONNECTION, createErrorBody } from '../kit/http-error';

/**
 * Requests with more headers than this, or with more query parameters, are refused. Real devices send far fewer, and
 * thousands of them would take milliseconds and much memory to parse.
 */
export const MAX_HEADERS_OR_PARAMETERS = 100;

/** Refuses requests with too many headers or query parameters before they are parsed. */
export function limitHeaderAndQueryParameterCount(listener: RequestListener): RequestListener {
  return (request, response) => {
    const { url = '', rawHeaders } = request;
    if (
      rawHeaders.length <= 2 * MAX_HEADERS_OR_PARAMETERS &&
      url.split('&', MAX_HEADERS_OR_PARAMETERS + 1).length <= MAX_HEADERS_OR_PARAMETERS
    )
      return listener(request, response);
    const headers = { 'Content-Type': 'application/json; charset=utf-8', ...CLOSE_CONNECTION };
    response
      .writeHead(400, headers)
      .end(JSON.stringify(createErrorBody('bad_request', 'The request has more fields than any real one')));
  };
}
