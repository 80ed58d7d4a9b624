/**
 * Simulates a website about Bitcoin mining. Blocks come at regular intervals, and the difficulty grows over the years.
 */
import { DAY, SECOND } from '../../../src/foundation/time/durations';
import { json, type SimulatedService } from '../service';
import { createRandom, normal } from '../random';

const BLOCKS = 2016;
const BLOCK_MS = 596_000;
/** The fourth halving, whose height and date are real. Earlier blocks came at shorter intervals. */
const KNOWN = { height: 840_000, t: Date.UTC(2024, 3, 20) };
const EARLY_BLOCK_MS = (KNOWN.t - Date.UTC(2009, 0, 3)) / KNOWN.height;

function timeOf(height: number): number {
  return KNOWN.t + (height - KNOWN.height) * (height < KNOWN.height ? EARLY_BLOCK_MS : BLOCK_MS);
}

function heightAt(t: number): number {
  return Math.floor(KNOWN.height + (t - KNOWN.t) / (t < KNOWN.t ? EARLY_BLOCK_MS : BLOCK_MS));
}

/**
 * The difficulty in a period of 2016 blocks. The growth begins 30 periods early, because an adjustment can at most
 * quadruple the difficulty.
 */
function difficultyOf(period: number): number {
  const age = ((period + 30) * BLOCKS) / (KNOWN.height + 30 * BLOCKS);
  return 8.6e13 * age ** 4.5 * (1 + 0.02 * normal(createRandom(`difficulty/${period}`)));
}

function hashrateAt(t: number): number {
  const randomFactor = 1 + 0.05 * normal(createRandom(`hashrate/${Math.floor(t / DAY)}`));
  return (difficultyOf(Math.floor(heightAt(t) / BLOCKS)) * 2 ** 32 * randomFactor) / 600;
}

function adjustments(from: number, period: number) {
  return Array.from({ length: period + 1 }, (_, place) => ({
    time: Math.floor(timeOf(place * BLOCKS) / SECOND),
    height: place * BLOCKS,
    difficulty: difficultyOf(place),
    adjustment: place ? difficultyOf(place) / difficultyOf(place - 1) : 0,
  })).filter(({ time }) => time * SECOND >= from);
}

function mining(from: number, now: number, period: number) {
  const first = Math.ceil(from / DAY);
  const days = Array.from({ length: Math.floor(now / DAY) - first + 1 }, (_, day) => (first + day) * DAY);
  return json({
    hashrates: days.map((t) => ({ timestamp: t / SECOND, avgHashrate: hashrateAt(t) })),
    difficulty: adjustments(from, period),
    currentHashrate: hashrateAt(now),
    currentDifficulty: difficultyOf(period),
  });
}

export const blockExplorer: SimulatedService = ({ path, now }) => {
  const tip = heightAt(now);
  const period = Math.floor(tip / BLOCKS);
  const next = (period + 1) * BLOCKS;
  switch (path) {
    case '/api/v1/difficulty-adjustment':
      return json({
        difficultyChange: (difficultyOf(period + 1) / difficultyOf(period) - 1) * 100,
        estimatedRetargetDate: timeOf(next),
        remainingBlocks: next - tip,
        nextRetargetHeight: next,
        timeAvg: BLOCK_MS,
      });
    case '/api/v1/mining/hashrate/3m':
      return mining(now - 91 * DAY, now, period);
    case '/api/v1/mining/hashrate/all':
      return mining(timeOf(0), now, period);
    case '/api/v1/mining/difficulty-adjustments':
      return json(adjustments(0, period).map(Object.values).toReversed());
    default:
      return undefined;
  }
};
