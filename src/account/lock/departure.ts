/** Since when the app is away from the screen. */
let leftAt: number | null = null;

/** Of several signals for one departure the first counts. */
export function leave(): void {
  leftAt ??= Date.now();
}

/** Answers for how long the app was away; null when it wasn't. */
export function comeBack(): number | null {
  const away = leftAt === null ? null : Date.now() - leftAt;
  leftAt = null;
  return away;
}
