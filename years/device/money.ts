/** What the settings do when somebody chooses how their money is counted. */
import { app } from '../../src/app/app';
import { engine } from '../../src/diary/engine';

function countAnew(): void {
  app.save();
  engine.rebuild();
  app.refreshLive();
  void app.refreshFx(true);
  void app.backfillFx(true);
}

/** What exchangers offer doesn't matter to everybody: some count by the bank, or by a rate of their own. */
export function countRoublesBy(own: number | null): void {
  engine.setFiatCfg('RUB', own ? { src: 'manual', manual: own } : { src: 'cbr' });
  countAnew();
}

export function countIn(code: string): void {
  const settings = engine.get()?.settings;
  const chosen = engine.curList();
  if (!settings || chosen.includes(code)) return;
  engine.setFiatCfg(code, { src: engine.fiatCfg(code).src });
  settings.curList = [...chosen, code];
  countAnew();
}
