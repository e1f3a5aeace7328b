/*
 * Writes a Linux login item into a temporary home, runs its Exec line through a shell and compares
 * the output with the original arguments.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { LoginItem } from './loginItem'

it.each([
  [undefined, '.config'],
  ['settings', 'settings'],
])(
  'with its settings in %s, a login item starts its very command, until it is taken back',
  (chosen, folder) => {
    const home = mkdtempSync(join(tmpdir(), 'login-item-'))
    // The quotes, `$` and `%` each need escaping; unescaped, the shell would put the home folder
    // in place of `$HOME`.
    const command = ['/bin/echo', 'My "Orvella" $HOME 100%', '--lan']
    // An undefined `chosen` stays undefined here, so the constructor's default of `.config`
    // applies.
    const item = new LoginItem('linux', home, command, chosen && join(home, chosen))
    item.set(true)
    expect(item.exists).toBe(true)
    const entry = readFileSync(join(home, folder, 'autostart', 'orvella.desktop'), 'utf8')
    // Desktops undo "%%" and then read the line as a shell would.
    const line = /^Exec=(.*)$/m.exec(entry)![1]!.replaceAll('%%', '%').replaceAll('\\\\', '\\')
    expect(execFileSync('sh', ['-c', line]).toString()).toBe(
      'My "Orvella" $HOME 100% --lan --opened-at-login\n',
    )
    item.set(false)
    expect(item.exists).toBe(false)
  },
)
