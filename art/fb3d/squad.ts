import { placed, type Layer } from '../brush/enamel';
import { drawPlayer, type Kit } from './player';
import { CARDS, CHEERS, DIVES, READY, createRunningPose, type Pose } from './poses';

const KITS: Record<string, Kit> = {
  home: { shirt: '#4fa3ff', shorts: '#ffffff', socks: '#4fa3ff', trim: '#ffffff', boots: '#f4f7fb', hair: '#4a2f1c' },
  away: { shirt: '#db2024', shorts: '#1e1e26', socks: '#db2024', trim: '#ffffff', boots: '#ffd34d', hair: '#1f1815' },
  keeper: {
    shirt: '#f5d33a',
    shorts: '#1b1f26',
    socks: '#f5d33a',
    trim: '#1b1f26',
    boots: '#23262e',
    hair: '#6b4423',
    gloves: '#ffffff',
  },
  // The referee's clothes are dark grey, because black ones would be invisible on the dark pitch.
  ref: { shirt: '#24242c', shorts: '#1a1a20', socks: '#24242c', trim: '#f4f7fb', boots: '#121216', hair: '#77716c' },
};

const POSES: Record<string, (frame: number) => Pose | undefined> = {
  run: createRunningPose,
  ready: () => READY,
  dive: (frame) => DIVES[frame],
  cheer: (frame) => CHEERS[frame],
  card: (frame) => CARDS[frame],
};

/** Returns the player for the name of a cell, such as "home-run2". Runners face left. */
export function getPlayerFigure(name: string): Layer {
  const [, team = '', action = '', frame] = /^(\w+)-([a-z]+)(\d?)$/.exec(name) ?? [];
  const [kit, pose] = [KITS[team], POSES[action]?.(Number(frame))];
  if (!kit || !pose) throw new Error(`No figure for the cell "${name}"`);
  return placed(0, 0, pose.sideOn ? -0.98 : 0.98, drawPlayer(pose, kit));
}
