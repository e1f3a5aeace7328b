import { defineConfig } from 'vitest/config'
import react from '@vitejs/plugin-react'

export default defineConfig({
  plugins: [react()],
  test: {
    include: ['{platform,host,shared,ui,simulators,script}/**/*.test.{ts,tsx}'],
    setupFiles: ['script/testSetup.ts'],
    // `script/testSetup.ts` collects the logs. Vitest's own way fails if Orvella still logs when a test file ends.
    disableConsoleIntercept: true,
    // Long enough for a very busy machine. Only a test that hangs reaches these limits.
    testTimeout: 600_000,
    hookTimeout: 600_000,
  },
})
