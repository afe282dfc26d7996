// Whether terminals can be drawn by the GPU, and the emulator's renderer for it.

import type { WebglAddon } from '@xterm/addon-webgl';

const SOFTWARE = /swiftshader|llvmpipe|software|basic render/i;

/** From the first plan of the terminals until a GPU is looked for: that holds up the page while the person begins. */
const GPU_DELAY = 700;

/** None before a GPU was looked for, and where there is none. */
let GpuRenderer: typeof WebglAddon | undefined;
let gpuSearch: Promise<void> | undefined;

/** Only a real GPU counts: drawn in software, a context is slower than the document renderer and blurs. */
export function canUseWebgl(): boolean {
  return GpuRenderer !== undefined;
}

/** Only while `canUseWebgl`. */
export function makeGpuRenderer(): WebglAddon {
  return new GpuRenderer!();
}

/** Settles when `canUseWebgl` tells the truth. */
export function findGpu(): Promise<void> {
  gpuSearch ??= new Promise((resolve) => setTimeout(resolve, GPU_DELAY)).then(async () => {
    if (hasGpu()) GpuRenderer = (await import('@xterm/addon-webgl')).WebglAddon;
  });
  return gpuSearch;
}

function hasGpu(): boolean {
  try {
    const context = document.createElement('canvas').getContext('webgl2', { failIfMajorPerformanceCaveat: true });
    if (!context) return false;
    const names = context.getExtension('WEBGL_debug_renderer_info');
    const name: unknown = names && context.getParameter(names.UNMASKED_RENDERER_WEBGL);
    context.getExtension('WEBGL_lose_context')?.loseContext();
    return !SOFTWARE.test(String(name)); // some browsers fall back to software whatever was asked
  } catch {
    return false;
  }
}
