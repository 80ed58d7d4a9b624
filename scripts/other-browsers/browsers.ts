/** The browsers from Debian in which the diary is tested, and how each is started with its own profile. */
import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

export interface BrowserKind {
  name: string;
  /** The Debian package that contains the browser. */
  comesWith: string;
  program: string;
  /** The name of the process that stores the pages' data, if it is a separate one. Linux limits it to 15 characters. */
  storage?: string;
  options?(home: string): string[];
}

/**
 * Returns Firefox settings that turn off requests to the internet, first-run pages and the dialog for downloads, which
 * are saved in `home`.
 */
const firefoxSettings = (home: string) => ({
  'browser.aboutwelcome.enabled': false,
  'browser.download.dir': home,
  'browser.download.folderList': 2,
  'browser.sessionstore.resume_from_crash': false,
  'browser.shell.checkDefaultBrowser': false,
  'datareporting.policy.dataSubmissionEnabled': false,
  'network.proxy.type': 1,
  'network.proxy.http': '127.0.0.1',
  'network.proxy.http_port': 9,
  'network.proxy.ssl': '127.0.0.1',
  'network.proxy.ssl_port': 9,
});

const libraries = '/usr/lib';
const webkit = readdirSync(libraries)
  .map((system) => join(libraries, system, 'webkit2gtk-4.1', 'MiniBrowser'))
  .find(existsSync);

export const BROWSER_KINDS: readonly BrowserKind[] = [
  {
    name: 'Firefox',
    comesWith: 'firefox-esr',
    program: '/usr/bin/firefox-esr',
    options(home) {
      const lines = Object.entries(firefoxSettings(home)).map(
        (entry) => `user_pref(${JSON.stringify(entry).slice(1, -1)});`,
      );
      writeFileSync(join(home, 'user.js'), lines.join('\n'));
      return ['--no-remote', '--profile', home];
    },
  },
  {
    name: 'WebKitGTK',
    comesWith: 'libwebkit2gtk-4.1-0',
    program: webkit ?? '',
    storage: 'WebKitNetworkPr',
  },
];
