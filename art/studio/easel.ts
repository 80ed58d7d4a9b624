// Runs painters that need a browser, with a 2D canvas, WebGL or `three`.
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { chromium } from 'playwright-core';
import { findChromium, installChromium } from '../../scripts/chromium';

const SOFTWARE_GL = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist'];

type Painter = (...args: never[]) => HTMLCanvasElement | Promise<HTMLCanvasElement>;
type ArgumentsOf<F> = F extends (...args: infer A) => unknown ? A : never;

/** Calls a function that the painters' module exports, in the browser, and returns the canvas as a PNG. */
export type Paint<Painters> = <Name extends keyof Painters & string>(
  name: Name,
  ...args: ArgumentsOf<Painters[Name]>
) => Promise<Buffer>;

/** Loads the module `entry` in an empty page, and keeps the browser open while `work` runs. */
export async function atEasel<Painters>(entry: URL, work: (paint: Paint<Painters>) => Promise<void>): Promise<void> {
  const bundle = await build({
    entryPoints: [fileURLToPath(entry)],
    bundle: true,
    write: false,
    globalName: 'painters',
    define: { global: 'globalThis' },
    loader: { '.woff2': 'dataurl', '.woff': 'dataurl', '.glsl': 'text' },
  });
  const browser = await chromium.launch({
    executablePath: findChromium() ?? installChromium(),
    args: [...SOFTWARE_GL, '--force-color-profile=srgb'],
  });
  try {
    const page = await browser.newPage();
    page.on('console', (message) => console.log(message.text()));
    page.on('pageerror', (error) => console.error(error));
    await page.addScriptTag({ content: bundle.outputFiles.map((file) => file.text).join('\n') });
    await work(async (name, ...args) => {
      const address = await page.evaluate(
        async (call) => {
          const painter: Painter = Reflect.get(window, 'painters')[call.name];
          return (await painter(...(call.args as never[]))).toDataURL('image/png');
        },
        { name: name as string, args: args as unknown[] },
      );
      return Buffer.from(address.slice(address.indexOf(',') + 1), 'base64');
    });
  } finally {
    await browser.close();
  }
}
