/*
 * Reads typed values from query parameters; bad input throws a Refusal with status 400.
 */
import { Refusal } from '../refusal';

export type Query = Readonly<Record<string, string | undefined>>;

export function number(value: string | undefined, missing: number): number {
  // An empty value counts as missing, because Number('') would turn it into 0.
  const read = value === undefined || value === '' ? missing : Number(value);
  if (Number.isNaN(read)) throw new Refusal(400, 'bad_request', `"${value}" is no number`);
  return read;
}

export function coinOf(query: Query): string {
  const coin = query['sym'] ?? '';
  if (!/^[A-Z0-9]{2,15}$/.test(coin)) throw new Refusal(400, 'bad_symbol', 'Which coin?');
  return coin;
}
