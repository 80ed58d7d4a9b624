/** Changes the strengths of a scene's parts (how cloudy, how rainy …) gradually instead of at once. */

/**
 * Moves each value toward its target by `share` of the distance. A value closer than `near` takes the target itself.
 */
export function moveTowardTargets<Name extends string>(
  current: Record<Name, number>,
  targets: Readonly<Record<Name, number>>,
  share: number,
  near = 0.002,
): void {
  for (const name in targets) {
    const moved = current[name] + (targets[name] - current[name]) * Math.min(1, share);
    current[name] = Math.abs(targets[name] - moved) < near ? targets[name] : moved;
  }
}

export function hasReachedTargets<Name extends string>(
  current: Readonly<Record<Name, number>>,
  targets: Readonly<Record<Name, number>>,
): boolean {
  return (Object.keys(targets) as Name[]).every((name) => current[name] === targets[name]);
}
