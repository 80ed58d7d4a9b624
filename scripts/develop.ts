import { createServer as createPage, normalizePath } from 'vite';
import { createServer } from '../server/app';
import { settingsFrom } from '../server/settings';

const settings = settingsFrom(process.env);
const api = await createServer({ ...settings, pageDir: null });
const target = await api.listen({ port: 0, host: '127.0.0.1' });

// Vite serves every file of the project, and the data folder with its letters lies there. A list replaces Vite's own.
const deny = [`${normalizePath(settings.dataDir)}/**`, '.env', '.env.*', '.npmrc', '*.{crt,pem,key}', '**/.git/**'];

const page = await createPage({
  server: { port: settings.port, host: settings.host, strictPort: true, proxy: { '/v1': target }, fs: { deny } },
});
await page.listen();
page.printUrls();
