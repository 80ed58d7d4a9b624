/** The networks whose wallet addresses can be followed, and the formats of these addresses. */

export type ChainId = 'btc' | 'evm' | 'tron' | 'sol' | 'ton' | 'ltc';

export interface Chain {
  id: ChainId;
  name: string;
  code: string;
  /** The name of the category for the network's coins. If missing, the category has the name of the network. */
  cat?: string;
  /** Whether the transactions of an address can be read, and not only its balance. */
  hist?: true;
}

export const CHAINS: readonly Chain[] = [
  { id: 'btc', name: 'Bitcoin', code: 'BTC', hist: true },
  { id: 'evm', name: 'Ethereum · EVM', code: 'ETH', cat: 'EVM' },
  { id: 'tron', name: 'Tron', code: 'TRX' },
  { id: 'sol', name: 'Solana', code: 'SOL' },
  { id: 'ton', name: 'TON', code: 'TON' },
  { id: 'ltc', name: 'Litecoin', code: 'LTC', hist: true },
];

const BASE58 = '[1-9A-HJ-NP-Za-km-z]';
const BECH32 = '[02-9ac-hj-np-z]{11,87}';

/**
 * The formats of the networks' addresses, in the order in which they are tried. Solana comes last, because many
 * addresses of other networks also match its format.
 */
const ADDRESS_FORMATS = new Map<ChainId, RegExp>([
  ['evm', /^0x[0-9a-fA-F]{40}$/],
  ['btc', new RegExp(`^(?:bc1${BECH32}|[13]${BASE58}{25,34})$`)],
  ['ltc', new RegExp(`^(?:ltc1${BECH32}|[LM]${BASE58}{26,33})$`)],
  ['tron', new RegExp(`^T${BASE58}{33}$`)],
  ['ton', /^(?:[EUk0]Q[\w-]{46}|-?[01]:[0-9a-fA-F]{64})$/],
  ['sol', new RegExp(`^${BASE58}{32,44}$`)],
]);

export function findChain(id: unknown): Chain | undefined {
  return CHAINS.find((one) => one.id === id);
}

/** The name of a network, or the id itself if the network is unknown. */
export function getChainName(id: string | null | undefined): string {
  return findChain(id)?.name ?? id ?? '';
}

export function getCategoryNameForChain(chainId: unknown): string {
  const known = findChain(chainId);
  return known ? (known.cat ?? known.name) : 'Wallet';
}

export function hasChainHistory(id: unknown): boolean {
  return findChain(id)?.hist === true;
}

/** Removes spaces from an address. An address that begins with "bc1" or "ltc1" is also converted to lower case. */
export function normalizeAddress(address: unknown): string {
  const joined = String(address ?? '').replace(/\s/g, '');
  return /^(?:bc|ltc)1/i.test(joined) ? joined.toLowerCase() : joined;
}

/** Whether an address has the format of the network. */
export function isValidAddress(id: unknown, address: unknown): boolean {
  return ADDRESS_FORMATS.get(id as ChainId)?.test(normalizeAddress(address)) ?? false;
}

/** Returns the first network whose address format matches; null if there is none. */
export function detectChain(address: unknown): ChainId | null {
  return [...ADDRESS_FORMATS.keys()].find((id) => isValidAddress(id, address)) ?? null;
}

/** Returns the first six and the last four characters of a long address. A short address is returned unchanged. */
export function shortenAddress(address = ''): string {
  return address.length > 14 ? `${address.slice(0, 6)}…${address.slice(-4)}` : address;
}
