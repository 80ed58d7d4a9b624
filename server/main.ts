import { createServer } from './app';
import { settingsFrom } from './settings';

try {
  const settings = settingsFrom(process.env);
  const server = await createServer(settings);
  const address = await server.listen({ port: settings.port, host: settings.host });
  console.log(`Jovimar: ${address}${settings.simulated ? ' (simulated market)' : ''}`);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => void server.close().then(() => process.exit(0)));
  }
} catch (error) {
  const taken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
  console.error(taken ? 'The port is taken. Choose another: PORT=8081 npm start' : error);
  process.exit(1);
}
