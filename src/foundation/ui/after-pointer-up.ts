/**
 * Delays rendering while a mouse button or finger is held down. Otherwise the pressed button could be replaced before
 * the release, and its click would be lost.
 */

/**
 * After a finger was lifted, rendering waits this much longer, because a touch screen sends the click event a moment
 * later.
 */
const CLICK_DELAY_MS = 100;
/**
 * The longest time for which a pressed mouse button or finger delays rendering. A longer press isn't a click, and the
 * browser doesn't report some releases, for example over an open drop-down list of the system.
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
 * Calls `render` at once, unless a mouse button or finger is held down. In this case the call waits for the release,
 * but at most about 1.5 seconds. A function that is passed several times during one press is called only once.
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
