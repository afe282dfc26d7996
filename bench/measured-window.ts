// The running window with the probes of its measurements in its page.
import { resolve } from 'node:path';
import { build } from 'esbuild';
import { WholeApp, type AppOptions } from '../test/window/whole-app.ts';

export async function openWindow(options: AppOptions = {}): Promise<WholeApp> {
  const app = await WholeApp.start({ ...options, env: { SHELL: '/bin/sh', PS1: '$ ', ...options.env } });
  const { outputFiles } = await build({
    ...{ absWorkingDir: resolve(import.meta.dirname, '..'), entryPoints: ['test/pages/window-probe.ts'] },
    ...{ bundle: true, write: false, format: 'iife', logLevel: 'warning' },
  });
  await app.run(outputFiles[0]!.text);
  return app;
}

export const percentile = (values: readonly number[], part: number): number =>
  values.toSorted((a, b) => a - b)[Math.floor((values.length - 1) * part)]!;

interface BrowserLink {
  send(method: 'SystemInfo.getInfo'): Promise<{ gpu: { featureStatus?: object } }>;
}

/** Whether a graphics card draws the frames, and puts them together. */
export async function hasGpu(browser: BrowserLink): Promise<boolean> {
  const { gpu } = await browser.send('SystemInfo.getInfo');
  return (gpu.featureStatus as Record<string, string> | undefined)?.gpu_compositing === 'enabled';
}
