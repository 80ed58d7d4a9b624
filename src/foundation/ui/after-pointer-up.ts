/**
 * Delays rendering while the user presses a pointer. If the page was rendered between press and release, the pressed
 * button would be replaced and its click lost.
 */

/** On a touch screen the click event comes a moment after the finger was lifted. */
const CLICK_MS = 100;
/**
 * After this time a press isn't a click anymore. The page also misses some releases, for example over an open drop-down
 * list of the system.
 */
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

/**
 * Calls `render` at once, or after the release while a pointer is pressed. The same function is then called only once.
 */
export function afterPointerUp(render: () => void): void {
  if (pressed) waiting.add(render);
  else render();
}

function follow(type: keyof WindowEventMap, handler: (event: Event) => void): void {
  globalThis.addEventListener?.(type, handler, { capture: true, passive: true });
}

follow('pointerdown', () => {
  pressed = true;
  releaseIn(LONGEST_MS);
});
follow('pointerup', (event) => {
  // After a mouse release the click event follows immediately, and its changes have to be rendered at once.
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
