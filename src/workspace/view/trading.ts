/** The bar's tools of trading. Each needs its module in the build, and the owner of the server may hide it. */
import { toolSeen, toolTry } from '../../app/pages/gates';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { QZ } from '../../foundation/qz';

export function tradingTools(): Record<'sim' | 'demo' | 'bot', boolean> {
  const paper = QZ.paper !== undefined;
  return { sim: paper && toolSeen('sim'), demo: paper && toolSeen('demo'), bot: QZ.bot?.allowed() ?? false };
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
  QZ.liqbot?.open(widget);
}
