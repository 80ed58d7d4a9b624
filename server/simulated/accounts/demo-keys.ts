/** The API keys of the two simulated accounts. They give access to invented data only, and the README lists them. */
export type DemoExchange = 'okx' | 'binance';

export const KEY_PERMISSIONS = ['read', 'trade', 'withdraw'] as const;
export type KeyPermission = (typeof KEY_PERMISSIONS)[number];

/**
 * The possible results of checking a key that the user has typed for a simulated exchange: the permission of a valid
 * demo key, or what is wrong with the typed key. Requests contain this result instead of a signature, so the typed key
 * and secret never leave the device.
 */
export const DEMO_KEY_STATUSES = [...KEY_PERMISSIONS, 'stranger', 'wrong secret', 'wrong passphrase'] as const;
export type DemoKeyStatus = (typeof DEMO_KEY_STATUSES)[number];

export interface DemoKey {
  key: string;
  secret: string;
  pass?: string;
}

export function createDemoKey(exchange: DemoExchange, permission: KeyPermission): DemoKey {
  const key = `demo-${exchange}-key-${permission}`;
  return exchange === 'okx' ? { key, secret: 'demo', pass: 'demo' } : { key: key.replaceAll('-', ''), secret: 'demo' };
}

export function checkDemoKey(exchange: DemoExchange, { key, secret, pass }: DemoKey): DemoKeyStatus {
  const permission = KEY_PERMISSIONS.find((one) => createDemoKey(exchange, one).key === key);
  if (!permission) return 'stranger';
  const expectedKey = createDemoKey(exchange, permission);
  if (expectedKey.pass && pass !== expectedKey.pass) return 'wrong passphrase';
  return secret === expectedKey.secret ? permission : 'wrong secret';
}
