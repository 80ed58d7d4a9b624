/**
 * Runs every check of the project, those that don't disturb each other at the same time, and prints the output of the
 * failed ones.
 */
import { spawn } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { findChromium, installChromium } from './chromium';
import { MARK } from './progress';

/** Names of scripts in package.json. */
const TOGETHER = ['types', 'lint', 'formatted', 'layers', 'phrases', 'unused', 'unit'];
const ALONE = 'browser';
const TESTS = ['unit', 'browser'];

const count = { passed: 0, failed: 0 };
const faults: string[] = [];

/** Returns the output at the end. Only lines about the progress are printed at once. */
function run(name: string, command: string): Promise<{ ok: boolean; output: string }> {
  return new Promise((done) => {
    const child = spawn(command, { shell: true, stdio: ['ignore', 'pipe', 'pipe'] });
    const output: string[] = [];
    for (const stream of [child.stdout, child.stderr])
      createInterface(stream).on('line', (line) => {
        if (line.startsWith(MARK)) console.log(`${MARK}${name}: ${line.slice(MARK.length)}`);
        else output.push(line);
      });
    child.on('error', (error) => done({ ok: false, output: String(error) }));
    child.on('close', (code) => done({ ok: code === 0, output: output.join('\n') }));
  });
}

/** A test run counts each of its tests; any other check counts as one. */
function countOf(report: string, ok: boolean): { passed: number; failed: number } {
  try {
    const { numPassedTests: passed, numFailedTests: failed } = JSON.parse(readFileSync(report, 'utf8')) as Record<
      string,
      number
    >;
    return { passed: passed ?? 0, failed: Math.max(failed ?? 0, ok ? 0 : 1) };
  } catch {
    return ok ? { passed: 1, failed: 0 } : { passed: 0, failed: 1 };
  }
}

async function check(name: string): Promise<void> {
  const began = performance.now();
  const report = `.cache/${name}.json`;
  rmSync(report, { force: true });
  const counted = TESTS.includes(name);
  const reporters = `--reporter=default --reporter=./scripts/progress.ts --reporter=json --outputFile.json=${report}`;
  const { ok, output } = await run(name, `npm run -s ${name}${counted ? ` -- ${reporters}` : ''}`);
  const { passed, failed } = countOf(report, ok);
  count.passed += passed;
  count.failed += failed;
  const seconds = ((performance.now() - began) / 1000).toFixed(1);
  console.log(`${ok ? '✓' : '✗'} ${name}${counted ? `: ${passed} tests passed` : ''} (${seconds} s)`);
  if (ok) return;
  faults.push(name);
  console.log(output);
}

if (!findChromium()) installChromium();
console.log(`Checking ${TOGETHER.join(', ')}, and then what people do in a browser…`);
await Promise.all(TOGETHER.map(check));
await check(ALONE);

console.log(faults.length > 0 ? `\nFailed: ${faults.join(', ')}` : '\nAll is well.');
console.log(`${count.passed} passed, ${count.failed} failed`);
process.exitCode = faults.length > 0 ? 1 : 0;
