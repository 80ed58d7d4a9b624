/** Adds a replay player to every asset chart. The implementation is in `replay/`. */
import { vc } from '../app/vc';
import { AssetChart } from '../charts/widgets/asset/asset-chart';
import { showReplayResultAfterReload } from './replay/after-reload';
import { RP_ICONS } from './replay/replay-control-bar';
import { handleReplayShortcut } from './replay/replay-shortcuts';
import { barPath, barTicks } from './replay/candle-path';
import { ChartReplayPlayer } from './replay/replay-player';
import { SPEEDS } from './replay/replay-session';
import { SUB_TF } from './replay/replay-data-loader';

export const replayModule = { SPEEDS, SUB_TF, RP_ICONS, barPath, barTicks };
Object.assign(vc, replayModule);

AssetChart.guests.push((widget) => new ChartReplayPlayer(widget));
if (typeof document !== 'undefined') {
  document.addEventListener('keydown', handleReplayShortcut, true);
  showReplayResultAfterReload();
}
