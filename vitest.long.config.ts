import { defineConfig } from 'vitest/config';

// `npm run test:long`: faults at full length, minutes instead of seconds. Their short forms run with all other tests.
export default defineConfig({
  test: {
    include: ['test/long/**/*.test.ts'],
    testTimeout: 600_000,
    hookTimeout: 90_000,
    fileParallelism: false,
  },
});
