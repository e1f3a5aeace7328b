/*
 * Checks which path `findBrowser` chooses for given environments and platforms. The helper `find`
 * replaces the check of the disk by a list of present paths, so most cases need no files. The last
 * test creates a real file and real folders, because it is about the default check.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { describe, expect, it } from 'vitest'
import { browserOrReplacement, findBrowser } from './findBrowser'

// Skipped on Windows, because the tests use paths of Linux and macOS.
describe.runIf(process.platform !== 'win32')('the browser that findBrowser returns', () => {
  const find = (
    present: string[],
    env: NodeJS.ProcessEnv,
    platform: 'linux' | 'darwin' | 'win32' = 'linux',
  ) => findBrowser({ env, platform, isProgram: (path) => present.includes(path) })

  // The order of names counts more than the order of folders: /a is first on the PATH, but
  // /b/chromium wins, because "chromium" comes before "google-chrome" in the list of names.
  it.each([
    ['the one that the user names', ['/mine', '/bin/chromium'], { ORVELLA_BROWSER: '/mine' }, '/mine'],
    [
      'none if the user names a missing one',
      ['/bin/chromium'],
      { ORVELLA_BROWSER: '/mine', PATH: '/bin' },
      null,
    ],
    ['Chromium rather than Chrome', ['/a/google-chrome', '/b/chromium'], { PATH: '/a:/b' }, '/b/chromium'],
    ['none if none is installed', [], { PATH: '/bin' }, null],
  ])('is %s', (_name, present, env, expected) => {
    expect(find(present, env)).toBe(expected)
  })

  const onMac = (name: string) => `/Applications/${name}.app/Contents/MacOS/${name}`
  const [forTesting, chromium, edge, chrome] = [
    'Google Chrome for Testing',
    'Chromium',
    'Microsoft Edge',
    'Google Chrome',
  ].map(onMac) as [string, string, string, string]
  // In the third case, Chrome is on the PATH and so is listed before Edge, but sorting moves it
  // behind Edge. "Google Chrome for Testing" doesn't count as Chrome there, because the pattern
  // must match the whole file name.
  it.each([
    [[chrome, edge, chromium, forTesting], forTesting],
    [[chrome, edge, chromium], chromium],
    [['/bin/google-chrome', chrome, edge], edge],
    [[chrome], chrome],
  ])("is the user's own Chrome on macOS only if there is no other", (present, expected) => {
    expect(find(present, { PATH: '/bin', HOME: '/Users/me' }, 'darwin')).toBe(expected)
  })
  it('is used in place of one that was uninstalled while Orvella was running', () => {
    const search = (present: string[]) => ({
      env: { PATH: '/bin' },
      platform: 'linux' as const,
      isProgram: (path: string) => present.includes(path),
    })
    expect(browserOrReplacement('/old/chromium', search(['/old/chromium', '/bin/chromium']))).toBe(
      '/old/chromium',
    )
    expect(browserOrReplacement('/old/chromium', search(['/bin/chromium']))).toBe('/bin/chromium')
    // Without a replacement, the old path is returned instead of null.
    expect(browserOrReplacement('/old/chromium', search([]))).toBe('/old/chromium')
  })
  it('is never a folder with the name of a browser', () => {
    const home = mkdtempSync(join(tmpdir(), 'browsers-'))
    // This folder comes first both by name and on the PATH, so only the check for a file can rule
    // it out.
    mkdirSync(join(home, 'sources', 'chromium'), { recursive: true })
    mkdirSync(join(home, 'programs'))
    const edge = join(home, 'programs', 'microsoft-edge')
    writeFileSync(edge, '', { mode: 0o755 })
    const PATH = ['sources', 'programs'].map((folder) => join(home, folder)).join(delimiter)
    expect(findBrowser({ env: { PATH }, platform: 'linux' })).toBe(edge)
    expect(findBrowser({ env: { ORVELLA_BROWSER: home }, platform: 'linux' })).toBe(null)
  })
})
