/// <reference types="@vitest/browser/providers/playwright" />
import { defineConfig } from 'vitest/config';
import { browserPath, browserFlags } from './scripts/browser.mjs';

// Two kinds of tests: `*.test.ts` run in Node, `*.page.test.ts` in the installed Chromium.
const patience = { setupFiles: ['test/patience.ts'], expect: { poll: { timeout: 10_000 } } };

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          ...patience,
          include: ['src/**/*.test.ts', '{chat,viewer,draw}/**/*.test.ts', 'test/**/*.test.ts'],
          exclude: ['**/*.page.test.ts', 'test/{agents,long,window}/**', 'node_modules/**'],
          testTimeout: 45_000, // a busy machine may be five times slower
          hookTimeout: 45_000,
        },
      },
      {
        test: {
          name: 'page',
          ...patience,
          include: ['{src,chat,viewer,draw}/**/*.page.test.ts'],
          testTimeout: 20_000,
          hookTimeout: 90_000, // some open the whole window, module by module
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
          testTimeout: 90_000,
          hookTimeout: 90_000,
        },
      },
    ],
  },
});
