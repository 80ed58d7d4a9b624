/**
 * Runs functions in a page of any browser: a script in the page requests the next function from this process and sends
 * back its result. The browsers' own drivers aren't used, because they keep no profile on disk or end when the storage
 * process is killed.
 */
import { once } from 'node:events';
import { appendFileSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { WAIT_TIMEOUT_MS } from '../../tests/timeouts';

interface Outcome {
  value?: unknown;
  fault?: string;
}

/** Controls one page at a time. */
export class PageRemoteControl {
  private address = '';
  private idle: ServerResponse | null = null;
  private work: string | null = null;
  private done: (outcome: Outcome) => void = () => {};

  private readonly server = createServer((question, answer) => {
    answer.setHeader('Access-Control-Allow-Origin', '*');
    if (question.method === 'POST') {
      void json(question).then((outcome) => this.done(outcome as Outcome));
      answer.end();
      return;
    }
    answer.setHeader('Content-Type', 'text/javascript');
    answer.on('close', () => {
      if (this.idle === answer) this.idle = null;
    });
    this.idle = answer;
    this.sendWork();
  });

  async listen(): Promise<void> {
    await once(this.server.listen(0, '127.0.0.1'), 'listening');
    this.address = `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /**
   * Adds the script that requests functions to a built page. The page may then connect only to this server and to the
   * app's own. `first` is code that runs before the app.
   */
  async addToPage(pageDir: string, first: string): Promise<void> {
    const index = join(pageDir, 'index.html');
    const page = readFileSync(index, 'utf8')
      .replaceAll(/ (?:https|wss):[^\s;]*/g, '')
      .replaceAll(/(?:script|connect)-src 'self'/g, `$& ${this.address}`);
    writeFileSync(index, page);
    // The compiler wraps inner functions in calls of `__name`. The page doesn't have this function, so it is defined
    // here.
    const ask = `{
      globalThis.__name = (work) => work;
      const pause = () => new Promise((go) => setTimeout(go, 100));
      const next = () => import('${this.address}/?' + Math.random()).catch(pause).then(next);
      if (top === self) next();
    }`;
    appendFileSync(join(pageDir, 'server.js'), `\n${first}\n${ask}\n`);
  }

  private sendWork(): void {
    if (!this.idle || this.work === null) return;
    this.idle.end(this.work);
    this.idle = this.work = null;
  }

  /**
   * Closes all connections to the page. This is necessary after the browser or its storage process has been killed,
   * because its connections may look open for another moment.
   */
  closeConnections(): void {
    this.idle = null;
    this.server.closeAllConnections();
  }

  /**
   * Runs a function in the page and returns its result. The function can use its arguments and the page's globals, but
   * no variables of this process. `after` is code that the page runs once the result is sent.
   */
  async run<T, Given extends unknown[]>(work: (...given: Given) => T, given: Given, after = ''): Promise<Awaited<T>> {
    const outcome = new Promise<Outcome>((done) => {
      this.done = done;
    });
    this.work = `
      const outcome = await Promise.resolve(${JSON.stringify(given)}).then((given) => (${String(work)})(...given))
        .then((value) => ({ value }), ({ message }) => ({ fault: message }));
      await fetch('${this.address}', { method: 'POST', body: JSON.stringify(outcome) });
      ${after}`;
    this.sendWork();
    const silence = sleep(WAIT_TIMEOUT_MS, { fault: 'The page answers nothing' });
    const { value, fault }: Outcome = await Promise.race([outcome, silence]);
    if (fault !== undefined) throw new Error(fault);
    return value as Awaited<T>;
  }
}
