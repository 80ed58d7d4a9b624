/**
 * The adapters of all exchanges for the page. Their requests go through `net`, which chooses a route for each of them.
 */
import { net } from '../../foundation/net';
import { createExchangeAdapters } from './adapters';
import type { FetchJson } from './adapters/adapter';

const fetchJson: FetchJson = (url, timeoutMs, options) => net.json(url, timeoutMs, options);

export const exchangeAdapters = createExchangeAdapters(fetchJson);
