import { join } from 'node:path';
import { MINUTE, SECOND } from '../src/foundation/time/durations';
import { createServer } from './app';
import { verifyMailServer } from './email/transports';
import { parseSettings, type Settings } from './settings';
import { stopServer } from './stop';
import { explainStartupError } from './startup-errors';

function exitWithError(text: unknown): never {
  console.error(text);
  process.exit(1);
}

function readSettings(): Settings {
  try {
    return parseSettings(process.env);
  } catch (error) {
    return exitWithError((error as Error).message);
  }
}

function explainListenError(error: unknown, { port }: Settings): unknown {
  if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') return explainStartupError(error) ?? error;
  return (
    `Port ${port} is taken. Jovimar may be running already: open http://127.0.0.1:${port}\n` +
    'Another port is another address, and there a browser keeps another diary: PORT=8081 npm start'
  );
}

/** Adds the time to every later line of the console. */
function addTimestampsToConsole(): void {
  for (const method of ['log', 'warn', 'error'] as const) {
    const write = console[method].bind(console);
    console[method] = (...parts: unknown[]) => write(new Date().toISOString().slice(0, 19).replace('T', ' '), ...parts);
  }
}

/**
 * Stops the server when npm has ended. A signal that only npm receives would otherwise leave the server running on its
 * port.
 */
function stopWhenNpmExits(stop: () => void): void {
  if (!process.env['npm_lifecycle_event']) return;
  const parent = process.ppid;
  setInterval(() => process.ppid !== parent && stop(), SECOND).unref();
}

/**
 * How many new connections may wait to be accepted. The system drops further ones, and a client then waits seconds
 * before it tries again.
 */
const MAX_PENDING_CONNECTIONS = 4096;

const settings = readSettings();
try {
  const server = await createServer(settings);
  const address = await server.listen({ port: settings.port, host: settings.host, backlog: MAX_PENDING_CONNECTIONS });
  console.log(`Jovimar: ${address}${settings.simulated ? ' (simulated market)' : ''}`);
  if (!settings.smtp) {
    const folder = join(settings.dataDir, 'letters');
    console.log(`No SMTP_URL: sign-in codes and support messages are printed here and kept in ${folder}`);
  }
  if (!settings.publicUrl?.startsWith('https:')) {
    console.log(
      'On another device accounts need https (docs/server.md): over plain http a browser has no cryptography',
    );
  }
  addTimestampsToConsole();
  if (settings.smtp)
    verifyMailServer(settings.smtp.url).catch((error: unknown) =>
      console.error(`The mail server of SMTP_URL takes no letters: ${(error as Error).message}`),
    );
  let stopping = false;
  const stop = (): void => {
    if (stopping) return;
    stopping = true;
    // This timer ends the process after a minute, even if a request still hangs.
    setTimeout(() => process.exit(1), MINUTE).unref();
    void stopServer(server).then(() => process.exit(0));
  };
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, stop);
  stopWhenNpmExits(stop);
} catch (error) {
  exitWithError(explainListenError(error, settings));
}
