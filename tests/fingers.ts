import type { CDPSession } from 'playwright-core';

interface Finger {
  x: number;
  y: number;
  /** Half the width of what the finger covers. */
  radiusX?: number;
}

/**
 * Where each finger is, step by step; an empty step lifts them all. The steps are sent without waiting in between, so
 * that no finger rests because the machine is busy: one that rests holds the crosshair, or carries what is under it.
 */
export async function touch(device: CDPSession, ...steps: (readonly Finger[] | 'cancel')[]): Promise<void> {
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
