/// <reference types="@vitest/browser/providers/playwright" />
import { defineConfig } from 'vitest/config';
import { browserPath, browserFlags } from './scripts/browser.mjs';
import { LongestFirst } from './test/longest-first.ts';
import { PATIENCE } from './test/patience.ts';

// Two kinds of tests: `*.test.ts` run in Node, `*.page.test.ts` in the installed Chromium.
// A test that waits fails by itself and says for what, so the limits of the runner come late.
const patience = {
  setupFiles: ['test/wait-for.ts'],
  expect: { poll: { timeout: PATIENCE } },
  testTimeout: 4 * PATIENCE,
  hookTimeout: 4 * PATIENCE,
};

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        test: {
          name: 'node',
          ...patience,
          include: ['src/**/*.test.ts', '{chat,viewer,draw}/**/*.test.ts', 'test/**/*.test.ts'],
          exclude: ['**/*.page.test.ts', 'test/{agents,long,window}/**', 'node_modules/**'],
        },
      },
      {
        test: {
          name: 'page',
          ...patience,
          include: ['{src,chat,viewer,draw}/**/*.page.test.ts'],
          browser: {
            enabled: true,
            provider: 'playwright',
            headless: true,
            screenshotFailures: false,
            instances: [{ browser: 'chromium', launch: { executablePath: browserPath(), args: browserFlags() } }],
          },
        },
      },
      {
        test: {
          name: 'window',
          ...patience,
          include: ['test/window/**/*.test.ts'],
        },
      },
    ],
  },
});
