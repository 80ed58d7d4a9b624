/**
 * Simulates the Windows program in which the page runs. The program stores data in files instead of the browser's
 * storage, and keeps exchange keys in a vault.
 */
import { createHost } from '../../tests/fakes/simulated-host';
import type { VaultWorld } from '../../tests/fakes/host-vault';
import type { PageNetwork } from './page-network';

export type ExchangeRequestSender = VaultWorld['ask'];

/**
 * Returns the object through which the page calls the Windows program. `files` has the device's stored files, which
 * survive when the app is closed.
 */
export function createWindowsHost(
  network: PageNetwork,
  files: Map<string, string>,
  sendExchangeRequest: ExchangeRequestSender,
  isOnline: () => boolean,
): object {
  const httpEx = async (method: string, url: string, headers = '{}', body = '') => {
    const answer = await network.fetch(url, { method, headers: JSON.parse(headers) as HeadersInit, body });
    const { status, text } = answer as { status: number; text(): Promise<string> };
    return { status, text: await text() };
  };
  const world: VaultWorld = {
    ask: (request, ms) => (isOnline() ? sendExchangeRequest(request, ms) : { status: -1, text: 'no connection' }),
    confirm: () => true,
  };
  const answer = { httpEx, http: (url: string) => httpEx('GET', url) };
  return createHost({ kind: 'windows', store: files, world, answer }).bridge;
}
