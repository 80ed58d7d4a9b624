/**
 * Detects devices without a working graphics card, on which blur effects and animated themes are reduced or switched
 * off.
 */

const SOFTWARE_RENDERER = /swiftshader|llvmpipe|softpipe|software|basic render|gdi generic|mesa offscreen/i;

interface LowGpuOverride {
  QZ_LOW_GPU?: boolean;
}

function usesSoftwareRendering(): boolean {
  // The start of the app waits for this context, so it is as small as possible.
  const canvas = Object.assign(document.createElement('canvas'), { width: 1, height: 1 });
  const options = { failIfMajorPerformanceCaveat: true, antialias: false, depth: false };
  const gl = (canvas.getContext('webgl', options) ??
    canvas.getContext('experimental-webgl', options)) as WebGLRenderingContext | null;
  if (!gl) return true;
  const names = gl.getExtension('WEBGL_debug_renderer_info');
  const renderer = String(gl.getParameter(names ? names.UNMASKED_RENDERER_WEBGL : gl.RENDERER));
  gl.getExtension('WEBGL_lose_context')?.loseContext();
  return SOFTWARE_RENDERER.test(renderer);
}

function detectLowGpu(): boolean {
  const override = (globalThis as LowGpuOverride).QZ_LOW_GPU;
  if (override !== undefined) return Boolean(override);
  if (typeof document === 'undefined') return false;
  try {
    return usesSoftwareRendering();
  } catch {
    return false;
  }
}

/**
 * Whether there is no working graphics card. Then blur effects are switched off, and animated themes draw fewer frames
 * or none.
 */
export const hasNoGraphicsCard = detectLowGpu();
