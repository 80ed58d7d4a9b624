import { spawnSync } from 'node:child_process';
import { cpSync, mkdtempSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

const createLockFile = (version: string) => JSON.stringify({ packages: { 'node_modules/chart': { version } } });

// The npm of this test is a shell script, which Windows can't run.
test.skipIf(process.platform === 'win32')(
  'an update of the packages that fails leaves the earlier ones complete',
  () => {
    const project = mkdtempSync(join(tmpdir(), 'jovimar-packages-'));
    onTestFinished(() => rmSync(project, { recursive: true }));
    for (const folder of ['scripts', 'bin', 'node_modules/chart'])
      mkdirSync(join(project, folder), { recursive: true });
    cpSync('scripts/packages.mjs', join(project, 'scripts/packages.mjs'));
    writeFileSync(join(project, 'package-lock.json'), createLockFile('2.0.0'));
    writeFileSync(join(project, 'node_modules/.package-lock.json'), createLockFile('1.0.0'));
    writeFileSync(join(project, 'node_modules/chart/index.js'), 'earlier');
    // This npm fails as if a download were interrupted.
    writeFileSync(join(project, 'bin/npm'), '#!/bin/sh\necho half > node_modules/chart/index.js\nexit 1\n', {
      mode: 0o755,
    });
    const install = `import('${join(project, 'scripts/packages.mjs')}').then((it) => it.installPackages())`;
    const PATH = `${join(project, 'bin')}${delimiter}${process.env['PATH']}`;
    const { status } = spawnSync(process.execPath, ['-e', install], { env: { ...process.env, PATH } });
    expect(status).toBe(1);
    expect(readFileSync(join(project, 'node_modules/chart/index.js'), 'utf8')).toBe('earlier');
    expect(readdirSync(join(project, 'node_modules')).toSorted()).toEqual(['.package-lock.json', 'chart']);
  },
);
