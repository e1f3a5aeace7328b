import { expect, test } from 'vitest'
import type { BuildKind, MenuItem, PlatformName } from '../../platform/desktop'
import { applicationMenuItems } from './applicationMenu'

/** The labels of a menu's items. "|" stands for a separator. */
const labelsOf = (items: MenuItem[]): string[] =>
  items.map(({ type, label, role }) => (type === 'separator' ? '|' : (label ?? role!)))

const menus = (platform: PlatformName, buildKind: BuildKind = 'packaged') =>
  Object.fromEntries(
    applicationMenuItems({ platform, buildKind }, () => {}).map(({ label, submenu }) => [
      label,
      labelsOf(submenu!),
    ]),
  )

const edit = ['undo', 'redo', '|', 'cut', 'copy', 'paste', 'selectAll']
const view = ['reload', 'toggleDevTools', '|', 'togglefullscreen']

test.each<PlatformName>(['win32', 'linux'])(
  'on %s, the File menu has the items of the whole application',
  (platform) => {
    expect(menus(platform)).toEqual({
      File: ['Quick Upload', '|', 'Settings...', 'Check for Updates...', 'Log Out', '|', 'quit'],
      Edit: edit,
      View: view,
    })
  },
)

test('on macOS, these items are in a separate menu with the application’s name', () => {
  expect(menus('darwin')).toEqual({
    Orvella: [
      ...['about', '|', 'Settings...', 'Check for Updates...', '|', 'hide', 'hideOthers', 'unhide'],
      ...['|', 'Log Out', 'quit'],
    ],
    File: ['Quick Upload', '|', 'close'],
    Edit: edit,
    View: view,
    Window: ['minimize', 'zoom', '|', 'front'],
  })
})

test.each<[PlatformName, BuildKind]>([
  ['darwin', 'mac-app-store'],
  ['win32', 'microsoft-store'],
])('a store build on %s has no menu item for updates', (platform, buildKind) => {
  expect(Object.values(menus(platform, buildKind)).flat()).not.toContain('Check for Updates...')
})
