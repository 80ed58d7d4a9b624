/**
 * Simulates the native host's vault, which stores exchange keys and sends requests with them. The page can't read the
 * secrets. Instead of a secret, this vault stores which demo key was entered, or what was wrong with the entered key.
 * So no real secret is ever stored or sent.
 */
import type { AccountRequest } from '../../server/simulated/accounts';
import {
  type DemoKey,
  type DemoExchange,
  type DemoKeyStatus,
  checkDemoKey,
} from '../../server/simulated/accounts/demo-keys';
import { createSeededRandomSource } from '../../server/simulated/random';
import type { HostResult, TextStorage } from './simulated-host';
import { isReadAllowed, createTradeRequest } from './vault-requests';

/**
 * Connects the vault with the outside: `ask` sends a request to the simulated exchanges, and `confirm` asks for the
 * user's consent in a window of the host.
 */
export interface VaultWorld {
  ask(request: AccountRequest, ms: number): HostResult | Promise<HostResult>;
  confirm(question: string): boolean;
}

interface Key {
  id: string;
  ex: DemoExchange;
  hint: string;
  pub: { host?: string };
  created: number;
  trade: boolean;
  signer: DemoKeyStatus;
}

/**
 * The record with the exchange keys. The names of the page's own files contain no slash, so none of them can be the
 * same.
 */
const FILE = 'vault/keys';
const OKX_SITES = ['www.okx.com', 'eea.okx.com', 'us.okx.com'];
const OFFLINE: VaultWorld = { ask: () => failed('no connection'), confirm: () => true };

function failed(text: string): HostResult {
  return { status: -1, text };
}

function findKeyFault(
  ex: DemoExchange,
  { key = '', secret, pass, host }: Partial<DemoKey & Key['pub']>,
): string | undefined {
  if (!/^[A-Za-z0-9-]{16,128}$/.test(key)) return 'bad key';
  if (!secret) return 'bad secret';
  if (ex === 'okx' && !pass) return 'bad passphrase';
  return host && !OKX_SITES.includes(host) ? 'bad host' : undefined;
}

export function createVault(texts: TextStorage, world: VaultWorld = OFFLINE) {
  const all = (): Key[] => JSON.parse(texts.get(FILE) ?? '[]') as Key[];
  const without = (id: string): Key[] => all().filter((key) => key.id !== id);
  const keep = (keys: Key[]): unknown => texts.set(FILE, JSON.stringify(keys));
  const withKey = (
    id: string,
    use: (key: Key) => HostResult | Promise<HostResult>,
  ): HostResult | Promise<HostResult> => {
    const key = all().find((one) => one.id === id);
    return key ? use(key) : failed('no key');
  };
  const send = ({ ex, signer, pub }: Key, call: string, params: string, ms: number) =>
    world.ask({ ex, signer, ...pub, call, params }, ms);

  return {
    atOnce: {
      vaultInfo: () => JSON.stringify({ v: 1, secure: true, kind: 'stand-in', exchanges: ['okx', 'binance'] }),
      vaultList: () => JSON.stringify(all().map((key) => ({ ...key, signer: undefined }))),
      vaultDelete(id: string): boolean {
        const had = all().length;
        keep(without(id));
        return all().length < had;
      },
    },
    later: {
      vaultSave(ex: string, typed: string): HostResult {
        if (ex !== 'okx' && ex !== 'binance') return failed('unknown exchange');
        const fields = JSON.parse(typed) as DemoKey & Key['pub'];
        const wrong = findKeyFault(ex, fields);
        if (wrong) return failed(wrong);
        const { key, host } = fields;
        const signer = checkDemoKey(ex, fields);
        const pub = ex === 'okx' ? { host: host ?? OKX_SITES[0] } : {};
        // The same key gets the same id and hint on every device. With a mistyped secret it gets another id, so that
        // it doesn't replace the right one.
        const id = `k${createSeededRandomSource([ex, key, signer, pub.host].join())().toString(36).slice(2)}`;
        const saved = { id, ex, hint: `${key.slice(0, 4)}…${key.slice(-4)}`, pub } as const;
        if (!all().some((one) => one.id === id))
          keep([...all(), { ...saved, created: Date.now(), trade: false, signer }]);
        return { status: 1, text: JSON.stringify(saved) };
      },
      vaultCall: (id: string, asked: string, ms: number) =>
        withKey(id, (key) => {
          const { path: whole, query = '' } = JSON.parse(asked) as { path: string; query?: string };
          const [path = '', params = query] = whole.split('?');
          return isReadAllowed(key.ex, path) ? send(key, `GET ${path}`, params, ms) : failed('not allowed');
        }),
      vaultTradeAllow: (id: string, allow: number) =>
        withKey(id, (key) => {
          if (allow === 1 && !world.confirm(`Allow trading with the key ${key.hint} on this device?`))
            return { status: 0 };
          keep([...without(id), { ...key, trade: allow === 1 }]);
          return { status: 1 };
        }),
      vaultTrade: (id: string, wanted: string, _language: string, ms: number) =>
        withKey(id, (key) => {
          const built = key.trade
            ? createTradeRequest(key.ex, JSON.parse(wanted) as Record<string, unknown>)
            : 'trade off';
          if (typeof built === 'string') return failed(built);
          const [call, params] = [built[0], new URLSearchParams(built[1]).toString()];
          const question = `Send this to ${key.ex} with the key ${key.hint}?\n\n${call}\n${params.replaceAll('&', '\n')}`;
          return world.confirm(question) ? send(key, call, params, ms) : failed('declined');
        }),
    },
  };
}
