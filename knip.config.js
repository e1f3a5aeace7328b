import { programs } from './script/build.mjs'

const isProduction = process.argv.includes('--production')

const findings = ['files', 'dependencies', 'unlisted', 'unresolved', 'exports', 'duplicates', 'cycles']

/**
 * Finds files, exports and packages that nothing uses, and files that import each other. With `--production`, uses in
 * tests don't count.
 */
export default {
  entry: [
    ...Object.values(programs).map((program) => `${program}!`),
    'host/assistant/adapter/main.ts!',
    'host/images/process/pictureProgram.ts!',
    'platform/chromium/menusAndDialogs/overlay/main.ts!',
    'platform/chromium/menusAndDialogs/tray/windowsTrayProgram.ts!',
    'ui/{,samples/}main.tsx!',
    'script/*.mjs!',
  ],
  project: ['**/*.{ts,tsx,js,mjs}!', '!**/{test,fake}*.{ts,tsx}!', '!platform/scripted/**!', '!script/**!'],
  ignoreExportsUsedInFile: isProduction || { interface: true, type: true },
  ignoreDependencies: ['prettier', 'heic-decode', '@fontsource/*', 'twemoji-colr-font'],
  include: [...findings, ...(isProduction ? [] : ['types'])],
}
