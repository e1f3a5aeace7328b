import { programs } from './script/build.mjs'

const isProduction = process.argv.includes('--production')

/** Finds files and exports that nothing uses. With `--production`, uses in tests don't count. */
export default {
  entry: [
    ...Object.values(programs).map((program) => `${program}!`),
    'host/assistant/adapter/main.ts!',
    'platform/chromium/layer/main.ts!',
    'ui/{,samples/}main.tsx!',
    'script/*.mjs!',
  ],
  project: ['**/*.{ts,tsx,js,mjs}!', '!**/{test,fake}*.{ts,tsx}!', '!platform/scripted/**!', '!script/**!'],
  ignoreExportsUsedInFile: isProduction || { interface: true, type: true },
  ignoreDependencies: ['prettier', 'heic-decode', '@fontsource/*', 'twemoji-colr-font'],
  exclude: isProduction ? ['binaries', 'types'] : ['binaries'],
}
