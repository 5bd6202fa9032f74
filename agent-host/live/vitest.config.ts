import { defineConfig } from 'vitest/config'
import { resolve } from '../../vite.config.ts'

/** Real coding agents, which `npm run live-agents` installs; the other tests play back what they said here. */
export default defineConfig({
  resolve,
  test: {
    include: ['agent-host/live/**/*.live.ts'],
    testTimeout: 120_000,
    hookTimeout: 120_000,
    fileParallelism: false,
  },
})
