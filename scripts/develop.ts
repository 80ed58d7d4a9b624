import { createServer as createPage } from 'vite';
import { createServer } from '../server/app';
import { settingsFrom } from '../server/settings';

const settings = settingsFrom(process.env);
const api = await createServer({ ...settings, pageDir: null });
const target = await api.listen({ port: 0, host: '127.0.0.1' });

const page = await createPage({
  server: { port: settings.port, host: settings.host, strictPort: true, proxy: { '/v1': target } },
});
await page.listen();
page.printUrls();
