import { join } from 'node:path';
import { createServer } from './app';
import { settingsFrom } from './settings';

try {
  const settings = settingsFrom(process.env);
  const server = await createServer(settings);
  const address = await server.listen({ port: settings.port, host: settings.host });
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
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => void server.close().then(() => process.exit(0)));
  }
} catch (error) {
  const taken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
  console.error(taken ? 'The port is taken. Choose another: PORT=8081 npm start' : error);
  process.exit(1);
}
