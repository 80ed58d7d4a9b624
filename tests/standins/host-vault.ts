/** The host's vault: exchange keys that the page names by id and never sees. */
import type { Answer } from './host';

interface Key {
  id: string;
  ex: string;
  hint: string;
  pub: Record<string, unknown>;
  created: number;
  trade: boolean;
}

const EXCHANGES = ['okx', 'binance'];
const NO_KEY: Answer = { status: -1, text: 'no key' };

export function vault() {
  const keys = new Map<string, Key>();
  let made = 0;
  const known = (id: string, answer: (key: Key) => Answer): Answer => {
    const key = keys.get(id);
    return key ? answer(key) : NO_KEY;
  };
  return {
    atOnce: {
      vaultInfo: () => JSON.stringify({ v: 1, secure: true, kind: 'stand-in', exchanges: EXCHANGES }),
      vaultList: () => JSON.stringify([...keys.values()]),
      vaultDelete: (id: string) => keys.delete(id),
    },
    later: {
      vaultSave: (ex: string, fields: string): Answer => {
        const { key, secret, host } = JSON.parse(fields) as Record<string, string>;
        if (!EXCHANGES.includes(ex)) return { status: 0, text: 'unknown exchange' };
        if (!key || !secret) return { status: 0, text: key ? 'bad secret' : 'bad key' };
        // Made of the key alone: the same key has the same hint on every device.
        const saved = { id: `k${++made}`, ex, hint: `${key.slice(0, 4)}…${key.slice(-4)}`, pub: host ? { host } : {} };
        keys.set(saved.id, { ...saved, created: Date.now(), trade: false });
        return { status: 1, text: JSON.stringify(saved) };
      },
      /** The exchange's answers come from the test. */
      vaultCall: (id: string): Answer => known(id, () => ({ status: -1, text: 'not allowed' })),
      vaultTradeAllow: (id: string, allow: number): Answer =>
        known(id, (key) => {
          key.trade = allow === 1;
          return { status: 1 };
        }),
      vaultTrade: (id: string): Answer => known(id, () => ({ status: -1, text: 'declined' })),
    },
  };
}
