/*
 * Writes login items into temporary home folders and checks them by their effect: the Linux
 * command goes through a real shell, and the Windows code through the Node.js that runs the tests.
 * The platform is passed to `LoginItem`, so the Windows item is also tested on other systems. Only
 * the first test depends on the system, because it needs `sh` and `/bin/echo`.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { eventually } from '../../../script/eventually'
import { LoginItem } from './loginItem'

it.runIf(process.platform !== 'win32').each([
  [undefined, '.config'],
  ['settings', 'settings'],
])(
  'with the settings folder %s, a login item runs exactly its command, and can be removed',
  (chosen, folder) => {
    const home = mkdtempSync(join(tmpdir(), 'login-item-'))
    // The quotes, `$HOME` and `%` each have a meaning in an entry or a shell. The file holds
    // `\\"Orvella\\" \\$HOME 100%%`, which must come out of `echo` as it was given here.
    const command = ['/bin/echo', 'My "Orvella" $HOME 100%', '--lan']
    // Without a chosen folder this passes undefined, so the constructor's default applies.
    const item = new LoginItem('linux', home, command, chosen && join(home, chosen))
    item.set(true)
    expect(item.isOn).toBe(true)
    const entry = readFileSync(join(home, folder, 'autostart', 'orvella.desktop'), 'utf8')
    // Reads the command as a Linux desktop does: "%%" stands for "%", and a double backslash for a single one. A shell
    // then runs the command.
    const line = /^Exec=(.*)$/m.exec(entry)![1]!.replaceAll('%%', '%').replaceAll('\\\\', '\\')
    expect(execFileSync('sh', ['-c', line]).toString()).toBe(
      'My "Orvella" $HOME 100% --lan --opened-at-login\n',
    )
    item.set(false)
    expect(item.isOn).toBe(false)
  },
)

const newHome = () => mkdtempSync(join(tmpdir(), 'login-item-'))

it.each([
  ['', true],
  ['Hidden=true\n', false],
  ['X-GNOME-Autostart-enabled=false\n', false],
])('after Orvella has moved, a login item with "%s" is updated: %s', (addedByDesktop, isOn) => {
  const home = newHome()
  const file = join(home, '.config', 'autostart', 'orvella.desktop')
  new LoginItem('linux', home, ['/old/orvella']).set(true)
  // The entry ends with a line break, so the added text gets a line of its own, as the pattern for
  // switched-off items requires.
  writeFileSync(file, readFileSync(file, 'utf8') + addedByDesktop)
  const moved = new LoginItem('linux', home, ['/new/orvella'])
  expect(moved.isOn).toBe(isOn)
  moved.updatePaths()
  expect(readFileSync(file, 'utf8').includes('/new/')).toBe(isOn)
  moved.set(false)
  // A switched-off item survives `set(false)`, because its file is what lets the user switch it on
  // again.
  expect(existsSync(file)).toBe(!isOn)
})

it('updatePaths doesn’t create a login item', () => {
  const item = new LoginItem('linux', newHome(), ['/new/orvella'])
  item.updatePaths()
  expect(item.isOn).toBe(false)
})

it('on Windows, a login item starts Orvella as a process that doesn’t need the console window', async () => {
  const home = newHome()
  const [script, output] = [join(home, 'orvella.js'), join(home, 'output')]
  writeFileSync(
    script,
    `require('fs').writeFileSync(${JSON.stringify(output)}, JSON.stringify(process.argv.slice(2)))`,
  )
  new LoginItem('win32', home, ['C:\\Users\\Jürgen\\100%\\node.exe', script, '--lan']).set(true)
  const startup = ['AppData', 'Roaming', 'Microsoft', 'Windows', 'Start Menu', 'Programs', 'Startup']
  const item = readFileSync(join(home, ...startup, 'Orvella.cmd'), 'utf8')
  // In a batch file `%%` stands for `%`, so the folder `100%` is expected as `100%%`.
  const [, node, code, rest] = /^@"([^"]+)" -e "([^"]+)" (.*)\r$/m.exec(item)!
  expect(node).toBe('C:\\Users\\Jürgen\\100%%\\node.exe')
  // The node path in the item doesn't exist, so the test's own Node.js runs the code. `slice(1,
  // -1)` removes the quotes around each argument.
  execFileSync(process.execPath, ['-e', code!, ...rest!.split(' ').map((part) => part.slice(1, -1))])
  await eventually(() =>
    expect(readFileSync(output, 'utf8')).toBe(JSON.stringify(['--lan', '--opened-at-login'])),
  )
})
