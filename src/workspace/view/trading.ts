/** The bar's tools of trading. The owner of the server may hide each. */
import { toolSeen, toolTry } from '../../app/pages/gates';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { bot } from '../../trading/bot';
import { liqbot } from '../../trading/liqbot';

export function tradingTools(): Record<'sim' | 'demo' | 'bot', boolean> {
  return { sim: toolSeen('sim'), demo: toolSeen('demo'), bot: bot.allowed() };
}

/** It plays its history, or waits for the first bar to be picked. */
export function inReplay({ replay, chart }: AssetChart): boolean {
  return replay !== null || Boolean(chart.picking);
}

export function flipReplay(widget: AssetChart): void {
  if (inReplay(widget)) widget.replayExit();
  else if (toolTry('sim')) widget.replayStart();
}

export function openBot(widget: AssetChart): void {
  liqbot.open(widget);
}
