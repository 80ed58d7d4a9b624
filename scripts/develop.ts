/** Starts the development server for `npm run dev`. */
import { readFileSync } from 'node:fs';
import { createServer as createPage, normalizePath, type Plugin } from 'vite';
import { createServer } from '../server/app';
import { buildPageGlobalsScript } from '../server/page';
import { parseSettings } from '../server/settings';

const settings = parseSettings(process.env);
const api = await createServer({ ...settings, pageDir: null });
const target = await api.listen({ port: 0, host: '127.0.0.1' });

// Vite serves every file of the project except those in this list. The data folder is in it, because it contains
// e-mails with codes. The list replaces Vite's default, so it also has to contain the default's entries.
const deny = [`${normalizePath(settings.dataDir)}/**`, '.env', '.env.*', '.npmrc', '*.{crt,pem,key}', '**/.git/**'];

const pageGlobals: Plugin = {
  name: 'told-globals',
  configureServer: ({ middlewares }) => {
    middlewares.use('/server.js', (_request, response) => {
      response.setHeader('Content-Type', 'text/javascript');
      response.end(readFileSync('public/server.js', 'utf8') + buildPageGlobalsScript(settings));
    });
  },
};

const page = await createPage({
  plugins: [pageGlobals],
  server: { port: settings.port, host: settings.host, strictPort: true, proxy: { '/v1': target }, fs: { deny } },
});
await page.listen();
page.printUrls();
