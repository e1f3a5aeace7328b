import { defineConfig } from 'vitest/config'
import react from '@vitejs/plugin-react'

export default defineConfig({
  plugins: [react()],
  test: {
    include: ['{platform,host,shared,ui,simulators,script}/**/*.test.{ts,tsx}'],
    setupFiles: ['script/testSetup.ts'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
})
