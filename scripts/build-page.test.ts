import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { keepLastBuild } from './build-page';

test('a build keeps the files of the previous build, also if that one was repeated, but no older files', () => {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-page-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const builds = ['first', 'second', 'second', 'third'].map((name, place) => {
    const build = join(folder, `${place}`);
    mkdirSync(join(build, 'assets'), { recursive: true });
    for (const [file, minute] of Object.entries({
      'index.html': place,
      [`assets/de-${name}.json`]: place + 0.5,
      [`assets/de-${name}.json.map`]: place + 0.5,
      'assets/font.woff2': place + 0.5,
    })) {
      writeFileSync(join(build, file), name);
      utimesSync(join(build, file), 60 * minute, 60 * minute);
    }
    return build;
  });
  for (const [place, build] of builds.entries()) keepLastBuild(builds[place - 1] ?? join(folder, 'none'), build);
  const kept = builds.slice(2).map((build) => readdirSync(join(build, 'assets')).toSorted());
  expect(kept).toEqual([
    ['de-first.json', 'de-second.json', 'de-second.json.map', 'font.woff2'],
    ['de-second.json', 'de-third.json', 'de-third.json.map', 'font.woff2'],
  ]);
});
