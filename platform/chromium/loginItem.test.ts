import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { LoginItem } from './loginItem'

it('a login item starts the very command that it was made with, until it is taken back', () => {
  const home = mkdtempSync(join(tmpdir(), 'login-item-'))
  const item = new LoginItem('linux', home, ['/bin/echo', 'My "Orvella" $HOME 100%', '--lan'])
  item.set(true)
  expect(item.exists).toBe(true)
  const entry = readFileSync(join(home, '.config', 'autostart', 'orvella.desktop'), 'utf8')
  // Desktops undo "%%" and then read the line as a shell would.
  const line = /^Exec=(.*)$/m.exec(entry)![1]!.replaceAll('%%', '%').replaceAll('\\\\', '\\')
  expect(execFileSync('sh', ['-c', line]).toString()).toBe(
    'My "Orvella" $HOME 100% --lan --opened-at-login\n',
  )
  item.set(false)
  expect(item.exists).toBe(false)
})
