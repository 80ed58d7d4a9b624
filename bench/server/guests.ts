/** People who ask the server for a little while somebody attacks it. */
import { Agent, request } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';

/** `clock`: what their waits are measured by, in milliseconds. */
export function guestsAt(address: string, clock: () => number | Promise<number> = () => performance.now()) {
  const lasting = new Agent({ keepAlive: true });
  /** Each of his connections stands behind all that the stranger has just opened. */
  const newcomer = new Agent();

  /** Ends with the answer's beginning, or after so long. */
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

  /** How long a guest, who has an address of his own, waits for an answer. */
  async function wait(path: string, agent = lasting): Promise<number> {
    const began = await clock();
    const { status } = await ask(`/v1${path}`, { 'X-Forwarded-For': '198.51.100.7' }, agent);
    if (status !== 200) throw new Error(`A guest is told ${status} at ${path}`);
    return (await clock()) - began;
  }

  /** The shortest first. */
  async function waits(path: string, everyMs: number, isOver: () => boolean, agent?: Agent): Promise<number[]> {
    const times: number[] = [];
    for (; !isOver(); await sleep(everyMs)) times.push(await wait(path, agent));
    return times.toSorted((a, b) => a - b);
  }

  return { lasting, newcomer, ask, wait, waits, leave: () => lasting.destroy() };
}
