/** What the settings do when somebody wants to see their money in one more currency. */
import { app } from '../../src/app/app';
import { engine } from '../../src/diary/engine';

export function countIn(code: string): void {
  const settings = engine.get()?.settings;
  const chosen = engine.curList();
  if (!settings || chosen.includes(code)) return;
  engine.setFiatCfg(code, { src: engine.fiatCfg(code).src });
  settings.curList = [...chosen, code];
  app.save();
  engine.rebuild();
  app.refreshLive();
  void app.refreshFx(true);
  void app.backfillFx(true);
}
