/**
 * What is drawn anew without anybody having pressed for it waits until the pointer is up. Else the button that is let go
 * is another one than was pressed, and the press has no answer.
 */

/** On a touch screen the click comes a moment after the finger has left. */
const CLICK_MS = 100;
/** Whoever holds on for longer doesn't press, and some releases are never heard: those over an open list, for one. */
const LONGEST_MS = 1500;

let pressed = false;
let timer: ReturnType<typeof setTimeout> | undefined;
const waiting = new Set<() => void>();

function release(): void {
  pressed = false;
  const draws = [...waiting];
  waiting.clear();
  for (const draw of draws) draw();
}

function releaseIn(ms: number): void {
  clearTimeout(timer);
  timer = setTimeout(release, ms);
}

/** Draws at once while nothing is pressed; else later, and only once however often it was asked for. */
export function afterPointerUp(draw: () => void): void {
  if (pressed) waiting.add(draw);
  else draw();
}

function follow(type: keyof WindowEventMap, heard: (event: Event) => void): void {
  globalThis.addEventListener?.(type, heard, { capture: true, passive: true });
}

follow('pointerdown', () => {
  pressed = true;
  releaseIn(LONGEST_MS);
});
follow('pointerup', (event) => {
  // A mouse's click follows in the same breath: what it draws is wanted at once.
  if ((event as PointerEvent).pointerType === 'mouse') pressed = false;
  releaseIn(pressed ? CLICK_MS : 0);
});
for (const answered of ['click', 'change', 'pointercancel'] as const) {
  follow(answered, () => {
    if (!pressed) return;
    pressed = false;
    releaseIn(0);
  });
}
