import { defineConfig } from 'vitest/config';

// `npm run test:agents`: the real coding agents, with a stand-in for their model.
export default defineConfig({
  test: {
    include: ['test/agents/**/*.test.ts'],
    testTimeout: 90_000,
    hookTimeout: 90_000,
  },
});
