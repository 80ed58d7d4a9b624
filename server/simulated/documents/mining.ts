/**
 * Simulates a website about Bitcoin mining. Blocks come at regular intervals, and the difficulty grows over the years.
 */
import { DAY, SECOND } from '../../../src/foundation/time/durations';
import { createJsonResponse, type SimulatedService } from '../service';
import { createSeededRandomSource, drawNormallyDistributedNumber } from '../random';

const BLOCKS_PER_PERIOD = 2016;
const BLOCK_MS = 596_000;
/**
 * The real block height and date of Bitcoin's fourth halving, from which all block times are calculated. Blocks before
 * the halving came at shorter intervals.
 */
const FOURTH_HALVING = { height: 840_000, t: Date.UTC(2024, 3, 20) };
const EARLY_BLOCK_MS = (FOURTH_HALVING.t - Date.UTC(2009, 0, 3)) / FOURTH_HALVING.height;

function getBlockTime(height: number): number {
  return (
    FOURTH_HALVING.t + (height - FOURTH_HALVING.height) * (height < FOURTH_HALVING.height ? EARLY_BLOCK_MS : BLOCK_MS)
  );
}

function getBlockHeight(t: number): number {
  return Math.floor(
    FOURTH_HALVING.height + (t - FOURTH_HALVING.t) / (t < FOURTH_HALVING.t ? EARLY_BLOCK_MS : BLOCK_MS),
  );
}

/**
 * Returns the simulated mining difficulty in a period of 2016 blocks. The difficulty grows with the number of the
 * period, to which 30 is added. Otherwise the difficulty would more than quadruple at the first adjustments, which the
 * Bitcoin network doesn't allow.
 */
function getDifficulty(period: number): number {
  const age = ((period + 30) * BLOCKS_PER_PERIOD) / (FOURTH_HALVING.height + 30 * BLOCKS_PER_PERIOD);
  return (
    8.6e13 * age ** 4.5 * (1 + 0.02 * drawNormallyDistributedNumber(createSeededRandomSource(`difficulty/${period}`)))
  );
}

function getHashrate(t: number): number {
  const randomFactor =
    1 + 0.05 * drawNormallyDistributedNumber(createSeededRandomSource(`hashrate/${Math.floor(t / DAY)}`));
  return (getDifficulty(Math.floor(getBlockHeight(t) / BLOCKS_PER_PERIOD)) * 2 ** 32 * randomFactor) / 600;
}

function listDifficultyAdjustments(from: number, period: number) {
  return Array.from({ length: period + 1 }, (_, place) => ({
    time: Math.floor(getBlockTime(place * BLOCKS_PER_PERIOD) / SECOND),
    height: place * BLOCKS_PER_PERIOD,
    difficulty: getDifficulty(place),
    adjustment: place ? getDifficulty(place) / getDifficulty(place - 1) : 0,
  })).filter(({ time }) => time * SECOND >= from);
}

function createMiningResponse(from: number, now: number, period: number) {
  const first = Math.ceil(from / DAY);
  const days = Array.from({ length: Math.floor(now / DAY) - first + 1 }, (_, day) => (first + day) * DAY);
  return createJsonResponse({
    hashrates: days.map((t) => ({ timestamp: t / SECOND, avgHashrate: getHashrate(t) })),
    difficulty: listDifficultyAdjustments(from, period),
    currentHashrate: getHashrate(now),
    currentDifficulty: getDifficulty(period),
  });
}

export const blockExplorer: SimulatedService = ({ path, now }) => {
  const tip = getBlockHeight(now);
  const period = Math.floor(tip / BLOCKS_PER_PERIOD);
  const next = (period + 1) * BLOCKS_PER_PERIOD;
  switch (path) {
    case '/api/v1/difficulty-adjustment':
      return createJsonResponse({
        difficultyChange: (getDifficulty(period + 1) / getDifficulty(period) - 1) * 100,
        estimatedRetargetDate: getBlockTime(next),
        remainingBlocks: next - tip,
        nextRetargetHeight: next,
        timeAvg: BLOCK_MS,
      });
    case '/api/v1/mining/hashrate/3m':
      return createMiningResponse(now - 91 * DAY, now, period);
    case '/api/v1/mining/hashrate/all':
      return createMiningResponse(getBlockTime(0), now, period);
    case '/api/v1/mining/difficulty-adjustments':
      return createJsonResponse(listDifficultyAdjustments(0, period).map(Object.values).toReversed());
    default:
      return undefined;
  }
};
