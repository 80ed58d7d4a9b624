const SOFTWARE = /swiftshader|llvmpipe|softpipe|software|basic render|gdi generic|mesa offscreen/i;

interface Told {
  QZ_LOW_GPU?: boolean;
}

function drawsInSoftware(): boolean {
  // The start waits for this context, so it is the least that can be asked for.
  const canvas = Object.assign(document.createElement('canvas'), { width: 1, height: 1 });
  const least = { failIfMajorPerformanceCaveat: true, antialias: false, depth: false };
  const gl = (canvas.getContext('webgl', least) ??
    canvas.getContext('experimental-webgl', least)) as WebGLRenderingContext | null;
  if (!gl) return true;
  const names = gl.getExtension('WEBGL_debug_renderer_info');
  const renderer = String(gl.getParameter(names ? names.UNMASKED_RENDERER_WEBGL : gl.RENDERER));
  gl.getExtension('WEBGL_lose_context')?.loseContext();
  return SOFTWARE.test(renderer);
}

function detect(): boolean {
  const told = (globalThis as Told).QZ_LOW_GPU;
  if (told !== undefined) return Boolean(told);
  if (typeof document === 'undefined') return false;
  try {
    return drawsInSoftware();
  } catch {
    return false;
  }
}

/** No working graphics card: no frosted glass, and the living themes draw few frames. */
export const lowGpu = detect();
