/*
 * Exercises the request queue and the client-bound tasks end to end, with a real Fastify server
 * and real sockets on the loopback interface. Each test starts its own server through one helper,
 * whose routes record their progress in a shared map under the last segment of the request path.
 * The tests then send requests from several pretended client addresses, cut some connections, and
 * judge by the step counts, or by the order of the map's keys, which work ran, stopped or was
 * skipped.
 */
import { once } from 'node:events';
import { Agent, type IncomingMessage, request } from 'node:http';
import { connect } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import Fastify from 'fastify';
import { expect, onTestFinished, test } from 'vitest';
import { createEventLoopYielder } from '../../database/event-loop-yielder';
import { AsyncCache } from '../../async-cache';
import { queueRequestsFairly } from './request-queue';
import { runEvenIfClientDisconnects, runRequestsAsServerTasks } from './server-task';

/**
 * Each step spins for 4 ms, so a whole job takes at least 160 ms. A job below STEPS / 2 was
 * therefore stopped early.
 */
const STEPS = 40;
/**
 * Options for `expect.poll`. With a short interval, the test notices a change before the server has done much more
 * work.
 */
const SOON = { interval: 5 };

/**
 * Starts a server with routes that do long work in steps. `steps` contains the number of completed steps for the name
 * of each request.
 */
async function busyServer() {
  // Trusting the loopback address lets a test act as different clients through X-Forwarded-For.
  const server = Fastify({ trustProxy: '127.0.0.1', forceCloseConnections: true });
  onTestFinished(() => server.close());
  const read = new Map<string, WeakRef<IncomingMessage>>();
  // Registered before the queue's own hook, so it also sees requests that the queue later skips.
  // The weak references keep the map itself from holding them in memory.
  server.addHook('onRequest', async ({ raw }) => void read.set(raw.url?.split('/').at(-1) ?? '', new WeakRef(raw)));
  queueRequestsFairly(server);
  runRequestsAsServerTasks(server);
  const steps = new Map<string, number>();
  const work = async (name: string) => {
    const pause = createEventLoopYielder();
    for (let step = 1; step <= STEPS; step++) {
      // A job can stop only here, between steps, because the spinning below blocks the thread.
      await pause();
      steps.set(name, step);
      for (const began = performance.now(); performance.now() - began < 4;);
    }
    return name;
  };
  const recent = new AsyncCache<string>(1000, 10);
  server.get<{ Params: { name: string } }>('/alone/:name', ({ params }) => work(params.name));
  // Even a short request takes the same time on every machine. Otherwise a fast server would answer a hundred of them
  // before it begins to queue requests.
  for (const [path, ms] of Object.entries({ short: 0.2, busy: 10 })) {
    // About five short requests fit into the 1 ms in which the queue starts requests per turn; a
    // single busy one exceeds it.
    server.get<{ Params: { name: string } }>(`/${path}/:name`, async ({ params: { name } }) => {
      steps.set(name, 1);
      for (const began = performance.now(); performance.now() - began < ms;);
      return name;
    });
  }
  server.post('/written', () => work('written'));
  // A GET would normally stop with its client. Outside the request's context the work counts as a
  // background task, which waits for itself.
  server.get('/gathered', () => runEvenIfClientDisconnects(() => work('gathered')));
  server.get<{ Params: { name: string } }>('/shared/:name', ({ params: { name } }) =>
    recent.get(name, () => work(name)),
  );
  const { port } = new URL(await server.listen({ port: 0, host: '127.0.0.1' }));
  const agent = new Agent({ keepAlive: true });
  onTestFinished(() => agent.destroy());
  return {
    port: Number(port),
    steps,
    read,
    ask(path: string, method = 'GET', from = '10.0.0.1') {
      const headers = { 'x-forwarded-for': from };
      const asking = request({ port, path, method, agent, headers, host: '127.0.0.1' });
      // Never rejects, so a test can hang up and ignore the answer.
      const answer = new Promise<string>((done) => {
        asking.on('response', (came) => void came.setEncoding('utf8').once('data', done));
        asking.on('error', () => done('hung up'));
      });
      asking.end();
      // Tests await this before hanging up, because the queue would drop a request whose client
      // left before its start.
      const begun = () => expect.poll(() => steps.get(path.split('/').at(-1) ?? ''), SOON).toBeGreaterThan(0);
      return { answer, begun, hangUp: () => void asking.destroy() };
    },
  };
}

test('long work stops when its client disconnects, but writes and shared data are completed', async () => {
  const { ask, steps } = await busyServer();
  for (const [path, method] of [['/alone/one'], ['/written', 'POST'], ['/gathered']] as const) {
    const { begun, hangUp } = ask(path, method);
    await begun();
    hangUp();
  }
  await expect.poll(() => [steps.get('written'), steps.get('gathered')]).toEqual([STEPS, STEPS]);
  // Checked last: while the other two jobs ran to their end, this one had time to pass the half if
  // it were still running.
  expect(steps.get('one')).toBeLessThan(STEPS / 2);
});

test('a shared response continues when the first client disconnects, and stops with the last one', async () => {
  const { ask, steps } = await busyServer();
  const [first, second] = [ask('/shared/sum'), ask('/shared/sum', 'GET', '10.0.0.2')];
  await first.begun();
  first.hangUp();
  expect(await second.answer).toBe('sum');
  const both = [ask('/shared/other'), ask('/shared/other', 'GET', '10.0.0.2')];
  await both[0]?.begun();
  for (const { hangUp } of both) hangUp();
  // This job's 40 steps give the abandoned one time to advance, if it hadn't stopped.
  expect(await ask('/alone/later').answer).toBe('later');
  expect(steps.get('other')).toBeLessThan(STEPS / 2);
});

test('only one job of an address runs at a time, while another client gets its turns', async () => {
  const { ask, steps } = await busyServer();
  const greedy = Array.from({ length: 20 }, (_, place) => ask(`/alone/${place}`));
  await sleep(20);
  expect(await ask('/alone/guest', 'GET', '10.0.0.2').answer).toBe('guest');
  // If the twenty jobs took turns step by step, nearly all would have begun while the guest's 40
  // steps ran.
  const begun = Array.from({ length: 20 }, (_, place) => steps.get(`${place}`) ?? 0).filter((count) => count > 0);
  expect(begun.length).toBeLessThan(5);
  for (const { hangUp } of greedy) hangUp();
});

test('none of several requests on a connection continues after it has closed', async () => {
  const { port, steps } = await busyServer();
  const line = connect(port, '127.0.0.1');
  // All three requests are sent at once on one connection, without waiting for responses.
  line.write(['a', 'b', 'c'].map((name) => `GET /alone/${name} HTTP/1.1\r\nHost: x\r\n\r\n`).join(''));
  await expect.poll(() => steps.size, SOON).toBeGreaterThan(0);
  line.destroy();
  // In 300 ms there is time for up to 75 steps, or 25 for each of three jobs, so survivors would
  // exceed the limit of 20.
  await sleep(300);
  expect(Math.max(...steps.values())).toBeLessThan(STEPS / 2);
});

test('a request isn’t processed if its client has disconnected before', async () => {
  const { ask, port, steps } = await busyServer();
  connect(port, '127.0.0.1').end('GET /alone/gone HTTP/1.1\r\nHost: x\r\n\r\n');
  expect(await ask('/alone/guest').answer).toBe('guest');
  expect(steps.has('gone')).toBe(false);
});

test('a client’s first request is answered before another client’s hundredth, though all arrive at once', async () => {
  const { port, steps } = await busyServer();
  const lines = Array.from({ length: 100 }, () => connect(port, '127.0.0.1'));
  onTestFinished(() => lines.forEach((line) => void line.destroy()));
  // The second round reuses the connections, whose requests then skip the two turns that a
  // connection's first request waits.
  for (const state of ['new', 'open']) {
    steps.clear();
    await Promise.all(
      lines.map((line, place) => {
        const from = place === 99 ? '10.0.0.2' : '10.0.0.1';
        line.write(`GET /short/${place} HTTP/1.1\r\nHost: x\r\nX-Forwarded-For: ${from}\r\n\r\n`);
        return once(line, 'data');
      }),
    );
    // The map keeps insertion order, so the index is the place in which the request was handled.
    // The guest writes last and would come near 99 without turns.
    expect([...steps.keys()].indexOf('99'), `on lines that are ${state}`).toBeLessThan(50);
  }
});

function question(path: string, from: string): string {
  return `GET /${path} HTTP/1.1\r\nHost: x\r\nX-Forwarded-For: 10.0.0.${from}\r\n\r\n`;
}

test('a queued request leaves nothing in memory when its client disconnects, and the others keep their order', async () => {
  setFlagsFromString('--expose-gc');
  // The flag only affects contexts created after it is set, so the function is fetched from a new
  // one.
  const collect = runInNewContext('gc') as () => void;
  const { port, steps, read } = await busyServer();
  // Three clients send forty requests each, every one on its own connection.
  const names = Array.from({ length: 40 }, (_, place) => ['1', '2', '3'].map((from) => ({ from, place }))).flat();
  // One answered request per connection makes it known to the queue, so the later requests are
  // queued directly, without the initial wait.
  const lines = await Promise.all(
    names.map(async ({ from, place }) => {
      const line = connect(port, '127.0.0.1');
      onTestFinished(() => void line.destroy());
      line.write(question(`short/known-${from}-${place}`, from));
      await once(line, 'data');
      return { line, from, place, name: `${from}-${place}` };
    }),
  );
  steps.clear();
  for (const { line, from, name } of lines) line.write(question(`busy/${name}`, from));
  await expect.poll(() => steps.size, SOON).toBeGreaterThan(0);

  // Drops 27 requests of client 2: places 10 to 39 except 10, 20 and 30. The remaining three stand
  // between dropped entries.
  const gone = lines.filter(({ from, place }) => from === '2' && place >= 10 && place % 10 > 0);
  for (const { line } of gone) line.destroy();
  const held = () => {
    collect();
    return gone.filter(({ name }) => read.get(name)?.deref()).length;
  };
  await expect.poll(held, SOON).toBe(0);
  // Shows that the memory was released while most requests were still waiting, not because the
  // queue had reached them.
  expect(steps.size).toBeLessThan(lines.length / 2);

  const others = lines.filter((one) => !gone.includes(one)).map(({ name }) => name);
  // A dropped entry still uses up its client's turn. So 2-20 runs between 1-20 and 3-20, and
  // doesn't move up to follow 1-11.
  await expect.poll(() => [...steps.keys()]).toEqual(others);
});
