/**
 * Delays rendering while the user presses a pointer. If the page was rendered between press and release, the pressed
 * button would be replaced and its click lost.
 */

/** On a touch screen the click event comes a moment after the finger was lifted. */
const CLICK_DELAY_MS = 100;
/**
 * Rendering waits no longer than this for the release. A longer press isn't a click, and the page isn't told of some
 * releases, for example over an open drop-down list of the system.
 */
const MAX_PRESS_MS = 1500;

let isPressed = false;
let timer: ReturnType<typeof setTimeout> | undefined;
const waitingRenders = new Set<() => void>();

function runWaitingRenders(): void {
  isPressed = false;
  const renders = [...waitingRenders];
  waitingRenders.clear();
  for (const draw of renders) draw();
}

function scheduleRelease(ms: number): void {
  clearTimeout(timer);
  timer = setTimeout(runWaitingRenders, ms);
}

/**
 * Calls `render` at once or, if a pointer is pressed, after its release. A function that is passed several times during
 * one press is called only once.
 */
export function renderAfterPointerUp(render: () => void): void {
  if (isPressed) waitingRenders.add(render);
  else render();
}

function listen(type: keyof WindowEventMap, handler: (event: Event) => void): void {
  globalThis.addEventListener?.(type, handler, { capture: true, passive: true });
}

listen('pointerdown', () => {
  isPressed = true;
  scheduleRelease(MAX_PRESS_MS);
});
listen('pointerup', (event) => {
  // After a mouse release the click event follows immediately, and its changes have to be rendered at once.
  if ((event as PointerEvent).pointerType === 'mouse') isPressed = false;
  scheduleRelease(isPressed ? CLICK_DELAY_MS : 0);
});
for (const answered of ['click', 'change', 'pointercancel'] as const) {
  listen(answered, () => {
    if (!isPressed) return;
    isPressed = false;
    scheduleRelease(0);
  });
}
