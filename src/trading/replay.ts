/** Adds a replay player to every asset chart. The implementation is in `replay/`. */
import { vc } from '../app/vc';
import { AssetChart } from '../charts/widgets/asset/asset-chart';
import { showReplayResultAfterReload } from './replay/after-reload';
import { REPLAY_ICONS } from './replay/replay-control-bar';
import { handleReplayShortcut } from './replay/replay-shortcuts';
import { createCandlePricePath, splitPathIntoTicks } from './replay/candle-path';
import { ChartReplayPlayer } from './replay/replay-player';
import { REPLAY_SPEEDS } from './replay/replay-session';
import { LOWER_TIMEFRAMES } from './replay/replay-data-loader';

/**
 * The names under which other code can reach the replay's functions and tables through `vc`.
 */
export const replayModule = {
  SPEEDS: REPLAY_SPEEDS,
  SUB_TF: LOWER_TIMEFRAMES,
  RP_ICONS: REPLAY_ICONS,
  barPath: createCandlePricePath,
  barTicks: splitPathIntoTicks,
};
Object.assign(vc, replayModule);

// Each widget passed to this function gets a player of its own.
AssetChart.guests.push((widget) => new ChartReplayPlayer(widget));
// Without a page, as in Node, the module still loads but skips these steps.
if (typeof document !== 'undefined') {
  // The capture phase lets shortcuts be handled before the key press reaches the focused element.
  document.addEventListener('keydown', handleReplayShortcut, true);
  showReplayResultAfterReload();
}
