import { defineConfig } from 'vitest/config'
import react from '@vitejs/plugin-react'

export default defineConfig({
  plugins: [react()],
  test: {
    include: ['{platform,host,shared,ui,simulators,script}/**/*.test.{ts,tsx}'],
    setupFiles: ['script/testSetup.ts'],
    // For the busiest machine: nobody waits for them unless something hangs.
    testTimeout: 600_000,
    hookTimeout: 600_000,
  },
})
