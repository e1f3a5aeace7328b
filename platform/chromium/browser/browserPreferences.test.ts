/*
 * Runs `disablePasswordManager` on real profile folders and reads back the file it leaves.
 * Whatever was there before, the three password settings must be off and other readable settings
 * must remain.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { disablePasswordManager } from './browserPreferences'

it.each([
  ['a new profile', null, {}],
  ['a damaged profile', '{"profile": ', {}],
  [
    'a used profile, which keeps its other settings',
    '{"a":1,"profile":{"name":"b"}}',
    { a: 1, profile: { name: 'b' } },
  ],
])('the browser leaves passwords alone: %s', (_, before, kept: { profile?: object }) => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'))
  const file = join(profile, 'Default', 'Preferences')
  // With `null`, even the `Default` folder is missing, so the function has to create it.
  if (before) {
    mkdirSync(join(profile, 'Default'))
    writeFileSync(file, before)
  }
  disablePasswordManager(profile)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({
    ...kept,
    credentials_enable_service: false,
    profile: {
      ...kept.profile,
      password_manager_enabled: false,
      password_manager_leak_detection: false,
    },
  })
})
