/*
 * The tests build a tiny page in a temporary folder, register the page's routes for it on a new
 * Fastify server and check the answers to injected requests, without opening a port. `serve` does
 * the setup for each test, and its two flags select the simulated market and the own machine. The
 * checks cover compressed scripts, the simulated native host and the global variables that
 * `/server.js` sets.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { brotliDecompressSync, gunzipSync } from 'node:zlib';
import Fastify, { type FastifyInstance } from 'fastify';
import { expect, onTestFinished, test } from 'vitest';
import { compressPage } from '../../scripts/compress-page';
import { appPageRoutes } from './index';

/**
 * The test of the simulated host relies on both parts: the policy must come back as a header, and
 * the first script tag marks where `host.js` is inserted.
 */
const PAGE = `<meta http-equiv="Content-Security-Policy" content="default-src 'self'"><script src="assets/a.js"></script>`;
const SCRIPT = 'console.log("page");'.repeat(100);

async function serve(simulated: boolean, ownMachine = false): Promise<FastifyInstance> {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-page-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, 'assets'));
  writeFileSync(join(folder, 'index.html'), PAGE);
  writeFileSync(join(folder, 'server.js'), 'globalThis.QZ_SERVER_BASE = location.origin;');
  writeFileSync(join(folder, 'assets', 'a.js'), SCRIPT);
  // This must come after all files are written, because it works on what the folder contains at
  // that moment.
  await compressPage(folder);
  const server = Fastify();
  await server.register(appPageRoutes(folder, { simulated, ownMachine }));
  return server;
}

test.each([
  ['gzip, br', 'br', brotliDecompressSync],
  ['gzip', 'gzip', gunzipSync],
  ['identity', undefined, (bytes: Buffer) => bytes],
])('a browser that accepts "%s" gets a script that it can decompress', async (takes, encoding, unpack) => {
  const answer = await (await serve(false)).inject({ url: '/assets/a.js', headers: { 'accept-encoding': takes } });
  expect(answer.headers['content-encoding']).toBe(encoding);
  expect(answer.headers['content-type']).toContain('javascript');
  expect(answer.headers['cache-control']).toContain('immutable');
  expect(String(answer.headers['vary'])).toMatch(/accept-encoding/i);
  expect(unpack(answer.rawPayload).toString()).toBe(SCRIPT);
});

test('the simulated native host is loaded only on the simulated market, and only on request', async () => {
  const [live, simulated] = [await serve(false), await serve(true)];
  const hosted = await simulated.inject('/?host=android');
  expect(hosted.body).toContain('host.js');
  expect(hosted.headers['content-security-policy']).toContain("default-src 'self'");
  // Comparing the whole body shows that the page stays unchanged unless a host is requested.
  expect((await simulated.inject('/')).body).toBe(PAGE);
  expect((await live.inject('/?host=android')).body).toBe(PAGE);
  expect((await live.inject('/host.js')).statusCode).toBe(404);
});

test.each([
  [false, false, []],
  [true, false, ['QZ_MADE_UP']],
  [false, true, ['QZ_NO_START']],
])(
  'the page gets its global variables before any script runs: simulated market %s, own machine %s',
  async (...given) => {
    const [simulated, ownMachine, told] = given;
    const { body } = await (await serve(simulated, ownMachine)).inject('/server.js');
    // The match collects the names in the order of the script. With the simulated market it must
    // give exactly `QZ_SERVER_BASE`, `QZ_MADE_UP`, so an extra, missing or repeated name fails
    // too.
    expect(body.match(/QZ_\w+/g)).toEqual(['QZ_SERVER_BASE', ...told]);
  },
);
