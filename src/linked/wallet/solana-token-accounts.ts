/**
 * Calculates the addresses at which wallets keep a Solana address's tokens, its associated token accounts. Every node
 * returns accounts by their address, but only few nodes list the accounts of an owner.
 */
import { ed25519 } from '@noble/curves/ed25519.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { base58 } from '@scure/base';
import { utf8Encode } from '../../foundation/bytes';

const SUFFIX = [
  ...base58.decode('ATokenGPvbdGVxr1b2hvZbsiqW5xWH25efTNsLJA8knL'),
  ...utf8Encode('ProgramDerivedAddress'),
];

/** Whether the bytes are a valid public key. Such bytes can't be the address of an associated token account. */
function isPublicKey(bytes: Uint8Array): boolean {
  try {
    ed25519.Point.fromBytes(bytes);
    return true;
  } catch {
    return false;
  }
}

/** Returns the address of the account that holds an owner's tokens of one mint. */
export function getAssociatedTokenAddress(owner: string, tokenProgram: string, mint: string): string {
  const seeds = [owner, tokenProgram, mint].flatMap((address) => [...base58.decode(address)]);
  for (let bump = 255; bump >= 0; bump--) {
    const hash = sha256(Uint8Array.from([...seeds, bump, ...SUFFIX]));
    if (!isPublicKey(hash)) return base58.encode(hash);
  }
  throw new Error('The owner has no associated token account');
}
