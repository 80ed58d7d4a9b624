/** Creates random tokens, and hashes or encrypts secrets, so that the database alone doesn't reveal them. */
import {
  createCipheriv,
  createDecipheriv,
  createHash,
  createHmac,
  hkdfSync,
  randomBytes,
  randomInt,
  timingSafeEqual,
} from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from './database';
import { StartupError } from './startup-errors';

const IV_BYTES = 12;
const TAG_BYTES = 16;

/** Returns a random text of letters, digits, "_" and "-". */
export function createRandomToken(bytes = 32): string {
  return randomBytes(bytes).toString('base64url');
}

export function createRandomDigits(count: number): string {
  return String(randomInt(10 ** count)).padStart(count, '0');
}

/** Hashes a secret that is too long to be guessed. Short secrets are hashed with `ServerSecretKey.sign`. */
export function hashSecret(secret: string): string {
  return createHash('sha256').update(secret).digest('base64url');
}

/** Compares two secrets. The time that this takes doesn't reveal where they differ. */
export function areSecretsEqual(one: string, other: string): boolean {
  return timingSafeEqual(Buffer.from(hashSecret(one)), Buffer.from(hashSecret(other)));
}

/** The server's secret key, which is never stored in the database. */
export class ServerSecretKey {
  private readonly encryptionKey: Buffer;
  private readonly signingKey: Buffer;

  constructor(secret: string) {
    const derived = (use: string) => Buffer.from(hkdfSync('sha256', secret, '', use, 32));
    this.encryptionKey = derived('sealing');
    this.signingKey = derived('signing');
  }

  /**
   * Returns a hash with the server's key, for values that are short enough to be guessed, such as codes and addresses.
   */
  sign(...parts: string[]): string {
    return createHmac('sha256', this.signingKey).update(JSON.stringify(parts)).digest('base64url');
  }

  /** Encrypts a secret. It can only be decrypted with the same `owner`. */
  encrypt(owner: string, secret: string): Buffer {
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv('aes-256-gcm', this.encryptionKey, iv).setAAD(Buffer.from(owner));
    return Buffer.concat([iv, cipher.update(secret), cipher.final(), cipher.getAuthTag()]);
  }

  decrypt(owner: string, encrypted: Buffer): string {
    const cipher = createDecipheriv('aes-256-gcm', this.encryptionKey, encrypted.subarray(0, IV_BYTES));
    cipher.setAAD(Buffer.from(owner)).setAuthTag(encrypted.subarray(-TAG_BYTES));
    return Buffer.concat([cipher.update(encrypted.subarray(IV_BYTES, -TAG_BYTES)), cipher.final()]).toString();
  }
}

/**
 * Loads the key from the settings or, if they have none, from a file that is created at the first start. Throws when
 * the database was created with another key.
 */
export function loadServerSecretKey(db: Database, dataDir: string, configuredSecret?: string): ServerSecretKey {
  const file = join(dataDir, 'secret.key');
  const storedMark = db.prepare<[], string>('SELECT mark FROM server_key').pluck().get();
  if (!configuredSecret && !storedMark && !existsSync(file)) {
    writeFileSync(`${file}.new`, createRandomToken(), { mode: 0o600, flush: true });
    renameSync(`${file}.new`, file);
  }
  const key = new ServerSecretKey(configuredSecret || (existsSync(file) ? readFileSync(file, 'utf8').trim() : ''));
  const mark = key.sign('mark');
  if (!storedMark) db.prepare('INSERT INTO server_key (mark) VALUES (?)').run(mark);
  else if (storedMark !== mark)
    throw new StartupError(`${db.name} belongs to another key: put back ${file} or SECRET_KEY`);
  return key;
}
