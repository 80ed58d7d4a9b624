/**
 * Determines which trading tools the toolbar offers, and starts a replay or the liquidation bot. The server's owner can
 * hide each tool from users.
 */
import { isToolButtonVisible, canOpenToolOrWarn } from '../../app/pages/feature-access';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { botModule } from '../../trading/bot';
import { liquidationBotModule } from '../../trading/liqbot';

export function getAllowedTradingTools(): Record<'sim' | 'demo' | 'bot', boolean> {
  return { sim: isToolButtonVisible('sim'), demo: isToolButtonVisible('demo'), bot: botModule.allowed() };
}

/** Whether the chart has a replay, or waits until the user picks its first candle. */
export function isReplayActiveOrStarting({ replay, chart }: AssetChart): boolean {
  return replay !== null || Boolean(chart.picking);
}

export function toggleReplay(chart: AssetChart): void {
  if (isReplayActiveOrStarting(chart)) chart.replayExit();
  else if (canOpenToolOrWarn('sim')) chart.replayStart();
}

export function openLiquidationBot(chart: AssetChart): void {
  liquidationBotModule.open(chart);
}
