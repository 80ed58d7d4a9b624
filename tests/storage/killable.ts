/**
 * Starts a browser that a test can kill at any moment, so that the app has no chance to save anything more. The
 * browser's profile stays on disk for the next start.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { chromium, type Page } from 'playwright-core';
import { findChromium, installChromium } from '../../scripts/chromium';
import { WAIT_TIMEOUT_MS } from '../timeouts';
import { skipSetup } from '../skip-setup';

export interface Killable {
  page: Page;
  kill: () => Promise<void>;
}

const FLAGS = [
  '--headless',
  '--no-sandbox',
  '--no-first-run',
  '--disable-gpu',
  '--disable-background-networking',
  '--force-prefers-reduced-motion',
  '--disable-dev-shm-usage',
  '--remote-debugging-port=0',
  '--no-proxy-server',
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1',
];

async function endpointIn(log: NodeJS.ReadableStream): Promise<string> {
  for await (const line of createInterface(log)) {
    const found = /ws:\/\/\S+/.exec(line);
    if (found) return found[0];
  }
  throw new Error('The browser didn’t start');
}

export async function launch(profile: string, address: string): Promise<Killable> {
  const browser = spawn(findChromium() ?? installChromium(), [...FLAGS, `--user-data-dir=${profile}`], {
    detached: true,
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  const ended = once(browser, 'exit');
  const kill = async (): Promise<void> => {
    const { pid, exitCode, signalCode } = browser;
    // Kills the browser's whole process group. Windows has no process groups, but there the browser's other processes
    // end by themselves.
    if (pid && exitCode === null && !signalCode) process.kill(process.platform === 'win32' ? pid : -pid, 'SIGKILL');
    await ended;
  };
  try {
    const endpoint = await endpointIn(browser.stderr);
    browser.stderr.resume();
    const [context] = (await chromium.connectOverCDP(endpoint)).contexts();
    if (!context) throw new Error('The browser has no profile');
    context.setDefaultTimeout(WAIT_TIMEOUT_MS);
    const page = await context.newPage();
    await page.addInitScript(() =>
      Object.assign(globalThis, { QZ_SPLASH_MS: 1, QZ_LOW_GPU: true, QZ_NO_TERM: true, QZ_NO_CITY: true }),
    );
    await page.addInitScript(skipSetup);
    await page.goto(address);
    await page.waitForSelector('#view[data-view]');
    return { page, kill };
  } catch (error) {
    await kill();
    throw error;
  }
}
