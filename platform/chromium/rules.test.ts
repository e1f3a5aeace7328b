/*
 * Checks rules that can be decided without starting a browser: which program is chosen, how menus
 * become rows, when a link or a computer has come back, how large a window may be and how an error
 * is shown. What depends on the computer, such as the platform, the installed programs and the
 * time, is mostly passed in by the tests, so that they can set it freely.
 */
import { describe, expect, it, vi } from 'vitest'
import { errorBoxCommand } from './system/errorBoxCommand'
import { findBrowser } from './browser/findBrowser'
import { toDrawnItems, findItem } from './menusAndDialogs/menuItems'
import { ReturnedLinks } from './browser/returnedLinks'
import { flattenMenu } from './menusAndDialogs/trayIcon'
import { watchForWake } from './system/wakeWatch'
import { allowedSize, centred } from './windows/windowBounds'

// Paths are written as on Linux and macOS.
describe.runIf(process.platform !== 'win32')('the browser that findBrowser returns', () => {
  const find = (
    present: string[],
    env: NodeJS.ProcessEnv,
    platform: 'linux' | 'darwin' | 'win32' = 'linux',
  ) => findBrowser({ env, platform, isProgram: (path) => present.includes(path) })

  // A missing browser that the user names isn't replaced by another, although `/bin/chromium` is
  // there. In the third case `/a` comes first in `PATH`, yet Chromium in `/b` wins: the kind of
  // browser counts more than the order of the folders.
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
  // `present` names the programs in the reverse of the expected order, so the order of that list
  // can't be what decides. In the third case a Chrome in `PATH` doesn't win over Edge either.
  it.each([
    [[chrome, edge, chromium, forTesting], forTesting],
    [[chrome, edge, chromium], chromium],
    [['/bin/google-chrome', chrome, edge], edge],
    [[chrome], chrome],
  ])("is the user's own Chrome on macOS only if there is no other", (present, expected) => {
    expect(find(present, { PATH: '/bin', HOME: '/Users/me' }, 'darwin')).toBe(expected)
  })
})

describe('drawMenu', () => {
  it('leaves out roles that don’t work here, and its keys still lead to the right items', () => {
    const run = vi.fn()
    const [line, hide] = [{ type: 'separator' as const }, { role: 'hide' as const }]
    const menu = [
      {
        label: 'App',
        submenu: [{ role: 'services' as const }, { label: 'Run', click: run }, line, hide, line],
      },
      { role: 'quit' as const },
    ]
    const drawn = toDrawnItems(menu)
    // Without the two roles, the separators around `hide` would meet, and only one of them is
    // kept.
    expect(drawn[0]!.submenu!.map(({ label, type }) => label ?? type)).toEqual(['Run', 'separator'])
    // "Run" is the first drawn item but the second in `menu`, because `services` was left out. Its
    // key must still lead to its place in `menu`, where the click handler is.
    findItem(menu, drawn[0]!.submenu![0]!.key)!.click!()
    expect(run).toHaveBeenCalled()
    expect(drawn[1]).toMatchObject({ label: 'Quit', accelerator: 'CmdOrCtrl+Q' })
    // `menu` has only two items at its top, so this key leads nowhere and gives undefined instead
    // of an error.
    expect(findItem(menu, '5.1')).toBeUndefined()
  })
})

describe('the menu of the tray', () => {
  it('has one level with all actions', () => {
    const runs = { evening: vi.fn(), a: vi.fn(), b: vi.fn() }
    const rows = flattenMenu([
      { label: 'Automations', enabled: false },
      {
        label: 'Evening',
        submenu: [
          { label: 'TV', enabled: false },
          { label: 'Run Now', click: runs.evening },
        ],
      },
      { type: 'separator' },
      {
        label: 'More',
        submenu: [
          { label: 'A', click: runs.a },
          { label: 'B', click: runs.b },
        ],
      },
    ])
    // "Evening" has a single action and becomes one row under its own name, without the disabled
    // "TV". "More" has two, so each gets a row that starts with the name of the submenu.
    expect(rows.map(({ label }) => label)).toEqual(['Automations', 'Evening', '', 'More: A', 'More: B'])
    expect(rows.map(({ run }) => run)).toEqual([undefined, runs.evening, undefined, runs.a, runs.b])
  })
})

it('a link that macOS returns to Orvella is recognised for a few seconds', () => {
  let clock = 0
  // The clock runs on from one call to the next, which does no harm: each call makes its own
  // `ReturnedLinks`, and only the time since `noteOpened` counts. The second link was never noted,
  // so it is never recognised.
  const hasReturned = (platform: 'darwin' | 'linux', passedMs: number) => {
    const links = new ReturnedLinks(platform, () => clock)
    links.noteOpened('https://example.org/')
    clock += passedMs
    return ['https://example.org/', 'https://example.org/other'].map((link) => links.hasReturned(link))
  }
  expect(hasReturned('darwin', 1000)).toEqual([true, false])
  expect(hasReturned('darwin', 6000)).toEqual([false, false])
  // Only macOS sends links back. On Linux, the user has simply clicked the link again.
  expect(hasReturned('linux', 1000)).toEqual([false, false])
})

it('watchForWake notices a computer that has slept, but not one that is busy', () => {
  // The timers have to be replaced before `watchForWake` is called, so that `advanceTimersByTime`
  // can drive its ticks.
  vi.useFakeTimers()
  let clock = 0
  const woken = vi.fn()
  const watch = watchForWake(woken, { tickMs: 5000, sleptMs: 15_000, now: () => clock })
  // Each round lets one tick of 5000 ms run, while the clock moves by `passed`. It moves first, so
  // that the tick sees the new time. A tick that comes after 12,000 ms is merely late, as this is
  // below `sleptMs`; only the hour counts as sleep.
  for (const passed of [5000, 12_000, 3_600_000, 5000]) {
    clock += passed
    vi.advanceTimersByTime(5000)
  }
  expect(woken).toHaveBeenCalledOnce()
  // The watch belongs to the fake timers, so it is cleared before the real ones return.
  clearInterval(watch)
  vi.useRealTimers()
})

describe('a window', () => {
  it('opens in the middle of the free part of the screen', () => {
    const screen = { left: 100, top: 20, width: 1000, height: 800 }
    // The left edge is 100 + (1000 - 600) / 2 = 300, and the top is 20 + (800 - 400) / 2 = 220.
    expect(centred({ width: 600, height: 400 }, screen)).toEqual({
      left: 300,
      top: 220,
      width: 600,
      height: 400,
    })
    // The size is first cut to 1000 by 800, which leaves no margin on any side.
    expect(centred({ width: 1400, height: 900 }, screen)).toEqual(screen)
  })

  it('can’t get smaller than its minimum size, or change a fixed size', () => {
    const options = { width: 1400, height: 900, minWidth: 1000, minHeight: 600 }
    const wanted = { width: 500, height: 700 }
    // Each side is held to its own minimum: the width rises from 500 to 1000, while a height of
    // 700 is already above 600.
    expect(allowedSize({ ...options, resizable: true }, wanted)).toEqual({ width: 1000, height: 700 })
    expect(allowedSize({ ...options, resizable: false }, wanted)).toEqual({ width: 1400, height: 900 })
  })
})

describe('errorBoxCommand', () => {
  it('uses the first installed program on Linux, or returns null', () => {
    const box = (...there: string[]) =>
      errorBoxCommand('linux', 'No', 'window', (name) => there.includes(name))
    // `xmessage` is named first here, but the order that `errorBoxCommand` prefers decides.
    expect(box('xmessage', 'kdialog')).toEqual(['kdialog', ['--title', 'No', '--error', 'window']])
    expect(box()).toBeNull()
  })

  it('can’t run commands from its text', () => {
    const [, args] = errorBoxCommand('win32', 'No', "It's ’; calc; '")!
    const script = Buffer.from(args.at(-1)!, 'base64').toString('utf16le')
    // PowerShell lets a curly quote end a string just as a straight one does. Both are doubled, so
    // `calc` stays part of the text that is shown.
    expect(script).toContain("Show('It''s ’’; calc; ''', 'No', ")
  })
})
