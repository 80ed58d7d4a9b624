/** Strengths follow their targets. */

/** Each moves by `share` of its distance (`dt` × the theme's rate), and takes its target once it is `near`. */
export function blend<Name extends string>(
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

export function arrived<Name extends string>(
  current: Readonly<Record<Name, number>>,
  targets: Readonly<Record<Name, number>>,
): boolean {
  return (Object.keys(targets) as Name[]).every((name) => current[name] === targets[name]);
}
