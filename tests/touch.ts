import type { CDPSession } from 'playwright-core';

interface Finger {
  x: number;
  y: number;
  /** Half the width of the touched area. */
  radiusX?: number;
}

/**
 * Sends a touch event for each step. A step lists the positions of all fingers on the screen. An empty list lifts them,
 * and "cancel" interrupts the touch, as the system may do.
 * The steps are sent without waiting in between, because a pause on a busy machine could be taken for a long press.
 */
export async function sendTouches(device: CDPSession, ...steps: (readonly Finger[] | 'cancel')[]): Promise<void> {
  let down = 0;
  const sent = steps.map((step) => {
    const touchPoints = step === 'cancel' ? [] : step.map((finger, id) => ({ ...finger, id }));
    const lifted = step === 'cancel' ? 'touchCancel' : 'touchEnd';
    const type = touchPoints.length === 0 ? lifted : touchPoints.length > down ? 'touchStart' : 'touchMove';
    down = touchPoints.length;
    return device.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp: Date.now() / 1000 });
  });
  await Promise.all(sent);
}
