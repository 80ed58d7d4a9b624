import type { CDPSession } from 'playwright-core';

interface Finger {
  x: number;
  y: number;
  /** Half the width of the touched area. */
  radiusX?: number;
}

/**
 * Sends touch events. Each step has the positions of all fingers; an empty one lifts them.
 * The steps are sent without waiting in between, because a finger that rests on a busy machine would start a long
 * press.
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
