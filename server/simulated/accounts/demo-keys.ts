/** The API keys of the two simulated accounts. They give access to invented data only, and the README lists them. */
export type Exchange = 'okx' | 'binance';

export const RIGHTS = ['read', 'trade', 'withdraw'] as const;
export type Rights = (typeof RIGHTS)[number];

/**
 * Replaces a request's signature, so that the typed key and secret never leave the device: the permission of a demo
 * key, or what is wrong with the key.
 */
export const SIGNERS = [...RIGHTS, 'stranger', 'wrong secret', 'wrong passphrase'] as const;
export type Signer = (typeof SIGNERS)[number];

export interface DemoKey {
  key: string;
  secret: string;
  pass?: string;
}

export function createDemoKey(exchange: Exchange, permission: Rights): DemoKey {
  const key = `demo-${exchange}-key-${permission}`;
  return exchange === 'okx' ? { key, secret: 'demo', pass: 'demo' } : { key: key.replaceAll('-', ''), secret: 'demo' };
}

export function identifySigner(exchange: Exchange, { key, secret, pass }: DemoKey): Signer {
  const permission = RIGHTS.find((one) => createDemoKey(exchange, one).key === key);
  if (!permission) return 'stranger';
  const expectedKey = createDemoKey(exchange, permission);
  if (expectedKey.pass && pass !== expectedKey.pass) return 'wrong passphrase';
  return secret === expectedKey.secret ? permission : 'wrong secret';
}
