/** Adds a replay player to every asset chart. The implementation is in `replay/`. */
import { vc } from '../app/vc';
import { AssetChart } from '../charts/widgets/asset/asset-chart';
import { showResultAfterReload } from './replay/after-reload';
import { RP_ICONS } from './replay/replay-bar';
import { handleReplayKey } from './replay/keys';
import { barPath, barTicks } from './replay/bar-path';
import { Player } from './replay/player';
import { SPEEDS } from './replay/session';
import { SUB_TF } from './replay/data-loader';

export const replayKit = { SPEEDS, SUB_TF, RP_ICONS, barPath, barTicks };
Object.assign(vc, replayKit);

AssetChart.guests.push((widget) => new Player(widget));
if (typeof document !== 'undefined') {
  document.addEventListener('keydown', handleReplayKey, true);
  showResultAfterReload();
}
