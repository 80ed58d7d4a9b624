/**
 * Runs the simulated market in a process of its own, with a delay like that of real exchanges, so that its work doesn't
 * count as the server's. This file is also the script of that process.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { createServer, request as openPlain } from 'node:http';
import type { RequestOptions } from 'node:https';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { createRedirectFollowingFetcher, createHttpRequestSender } from '../server/data-sources/index';
import type { DataSourceFetcher } from '../server/data-sources/source';

const SELF = fileURLToPath(import.meta.url);
const DELAY_MS = 100;
/** A response as large as an exchange's list of all its pairs. */
const LONG_LIST = Buffer.alloc(4e6, '[1,2],');
/** A response of nearly 16 megabytes, the server's usual size limit for responses from data sources. */
const LONGEST_RESPONSE = Buffer.alloc(16e6, '[1,2],');
/**
 * The header that contains the original URL of a request, because all requests are sent to the simulated market's own
 * address.
 */
const ADDRESS_HEADER = 'x-meant';

export async function startRemoteMarket(): Promise<DataSourceFetcher> {
  const [port] = (await once(fork(SELF, { execArgv: ['--import', 'tsx'] }), 'message')) as [number];
  const open = (url: string, { headers, ...options }: RequestOptions, answered: never) =>
    openPlain({ ...options, port, hostname: '127.0.0.1', headers: { ...headers, [ADDRESS_HEADER]: url } }, answered);
  return createRedirectFollowingFetcher(createHttpRequestSender({}, open as never), undefined, () => true);
}

if (process.argv[1] === SELF) {
  const { createSimulatedMarket } = await import('../server/simulated');
  const market = createSimulatedMarket();
  process.on('disconnect', () => process.exit());
  const far = createServer(async (request, response) => {
    const url = String(request.headers[ADDRESS_HEADER]);
    const body = await text(request);
    await sleep(DELAY_MS);
    const long = url.includes('/exchangeInfo?long=') ? LONG_LIST : url.includes('?longest=') && LONGEST_RESPONSE;
    const answer = long
      ? { status: 200, type: 'application/json', body: long }
      : await market({ method: body ? 'POST' : 'GET', url, headers: {}, body });
    response.writeHead(answer.status, { 'Content-Type': answer.type }).end(answer.body);
  });
  far.listen(0, '127.0.0.1', () => process.send?.((far.address() as AddressInfo).port));
}
