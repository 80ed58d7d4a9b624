/** Ordinary clients that measure the server's response times during an attack. */
import { Agent, request } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';

/**
 * `clock` returns a time in milliseconds and is read before and after each request. It may count the server's processor
 * time instead of real time.
 */
export function createClients(address: string, clock: () => number | Promise<number> = () => performance.now()) {
  const lasting = new Agent({ keepAlive: true });
  /**
   * Opens a new connection for each request. The server accepts it only after all connections that the attacker has
   * just opened.
   */
  const newcomer = new Agent();

  /**
   * Sends a GET request and returns the status and the text of the response, which is cut off if it is very long.
   * Cancels the request after `patienceMs`.
   */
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

  /**
   * Sends a request from an address that the attacker doesn't use, and returns the response time. Throws if the status
   * isn't 200.
   */
  async function wait(path: string, agent = lasting): Promise<number> {
    const began = await clock();
    const { status } = await ask(`/v1${path}`, { 'X-Forwarded-For': '198.51.100.7' }, agent);
    if (status !== 200) throw new Error(`A guest is told ${status} at ${path}`);
    return (await clock()) - began;
  }

  /**
   * Repeats a request, with a pause of `everyMs`, until `isOver` returns true. Returns the response times, the shortest
   * first.
   */
  async function waits(path: string, everyMs: number, isOver: () => boolean, agent?: Agent): Promise<number[]> {
    const times: number[] = [];
    for (; !isOver(); await sleep(everyMs)) times.push(await wait(path, agent));
    return times.toSorted((a, b) => a - b);
  }

  return { lasting, newcomer, ask, wait, waits, leave: () => lasting.destroy() };
}
