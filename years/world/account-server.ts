/** The app's real server for accounts. It runs in this process with a database in a temporary folder. */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { FastifyInstance } from 'fastify';
import { getLastCode } from '../../tests/sent-emails';
import type { PageResponse, EventReceiver, PageRequest } from '../device/page-network';

const EMAIL = 'somebody@mail.example';
const createRandomText = (bytes: number): string => randomBytes(bytes).toString('base64url');

/** The result of signing in a device. `answer` is the server's response. */
export interface Session {
  answer: object;
  /** The data key, which decrypts the account's copy of the diary. */
  key: string;
}

export class AccountServer {
  private readonly keys = {
    authKey: randomBytes(32).toString('hex'),
    salt: createRandomText(16),
    iter: 600_000,
    keyPw: createRandomText(60),
  };
  private readonly dataKey = createRandomText(32);
  /** Functions that tell the connected devices about a new copy of the diary on the server. */
  private eventReceivers: EventReceiver[] = [];
  /** How many copies of the diary the server has accepted. */
  uploads = 0;
  private isRegistered = false;

  private constructor(
    private readonly folder: string,
    private readonly server: FastifyInstance,
  ) {}

  static async open(): Promise<AccountServer> {
    const dataDir = mkdtempSync(join(tmpdir(), 'jovimar-years-'));
    // Imported only here because the server takes long to load and a scenario with one device doesn't need it.
    const { createServer } = await import('../../server/app');
    const own = { port: 0, host: '127.0.0.1', pageDir: null, simulated: true, unlimited: true, marketRate: 1000 };
    return new AccountServer(dataDir, await createServer({ dataDir, ...own }));
  }

  async close(): Promise<void> {
    await this.server.close();
    rmSync(this.folder, { recursive: true });
  }

  async respond({ url, method, headers, body }: PageRequest): Promise<PageResponse> {
    const { pathname, search } = new URL(url);
    if (pathname === '/v1/sync/events')
      return { status: 200, text: '', events: (hear) => void this.eventReceivers.push(hear) };
    const asked = { method: method as 'GET', url: pathname + search, headers, ...(body && { payload: body }) };
    const { statusCode, body: text } = await this.server.inject(asked);
    if (method === 'PUT' && pathname === '/v1/sync/backup' && statusCode === 200) {
      this.uploads++;
      this.announceUpload(text);
    }
    return { status: statusCode, text };
  }

  private announceUpload(revision: string): void {
    const event = `event: backup\ndata: ${JSON.stringify({ size: 1, ...JSON.parse(revision) })}\n\n`;
    this.eventReceivers = this.eventReceivers.filter((hear) => hear(event));
  }

  private async post(path: string, payload: object): Promise<object> {
    const answer = await this.server.inject({
      method: 'POST',
      url: `/v1${path}`,
      payload,
      headers: { 'x-platform': 'web' },
    });
    if (answer.statusCode !== 200) throw new Error(`${path}: ${answer.body}`);
    return answer.json();
  }

  /** Signs in a new device. The first call also registers the account. */
  async signIn(): Promise<Session> {
    const { authKey } = this.keys;
    const device = createRandomText(9);
    if (!this.isRegistered) await this.post('/auth/mail/code', { email: EMAIL, purpose: 'register' });
    else await this.post('/auth/login', { email: EMAIL, authKey, device });
    const proof = { email: EMAIL, code: getLastCode(this.folder, EMAIL), device };
    const answer = this.isRegistered
      ? await this.post('/auth/login', { ...proof, authKey })
      : await this.post('/auth/register', { ...proof, ...this.keys, dataKey: this.dataKey });
    this.isRegistered = true;
    return { answer, key: this.dataKey };
  }
}
