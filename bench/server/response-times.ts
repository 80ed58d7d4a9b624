/** Ordinary clients that measure the server's response times during an attack. */
import { Agent, request } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';

/** `clock` measures the response times, in milliseconds. */
export function createClients(address: string, clock: () => number | Promise<number> = () => performance.now()) {
  const lasting = new Agent({ keepAlive: true });
  /** Uses a new connection for each request, which waits behind all connections that the attacker has just opened. */
  const newcomer = new Agent();

  /** Resolves when the response has ended. After `patienceMs` the request is cancelled. */
  function ask(path: string, headers: Record<string, string>, agent: Agent, patienceMs?: number) {
    return new Promise<{ status: number; text: string }>((done, fail) => {
      const asking = request(address + path, { agent, headers }, (answer) => {
        let text = '';
        answer.setEncoding('utf8').on('data', (part: string) => (text += text.length < 1e5 ? part : ''));
        answer.once('close', () => done({ status: answer.statusCode ?? 0, text }));
      });
      asking.on('error', fail).end();
      if (patienceMs) setTimeout(() => void asking.destroy(), patienceMs).unref();
    });
  }

  /** Returns the response time for a client with an address of its own. */
  async function wait(path: string, agent = lasting): Promise<number> {
    const began = await clock();
    const { status } = await ask(`/v1${path}`, { 'X-Forwarded-For': '198.51.100.7' }, agent);
    if (status !== 200) throw new Error(`A guest is told ${status} at ${path}`);
    return (await clock()) - began;
  }

  /** Returns the response times, the shortest first. */
  async function waits(path: string, everyMs: number, isOver: () => boolean, agent?: Agent): Promise<number[]> {
    const times: number[] = [];
    for (; !isOver(); await sleep(everyMs)) times.push(await wait(path, agent));
    return times.toSorted((a, b) => a - b);
  }

  return { lasting, newcomer, ask, wait, waits, leave: () => lasting.destroy() };
}
