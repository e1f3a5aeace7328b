/*
 * Writes two small shell scripts into a temporary folder and uses them as browsers. One of them
 * starts a program in /snap/bin, so it must lose to the other, and must get a different folder for
 * its profiles.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, it } from 'vitest'
import { findBrowser } from './findBrowser'
import { profilesFolder } from './snapStore'

it('a browser from the Snap Store is the last choice, and has its profiles in a folder that it can use', () => {
  const home = mkdtempSync(join(tmpdir(), 'snap-'))
  const put = (folder: string, name: string, script: string) => {
    mkdirSync(join(home, folder))
    writeFileSync(join(home, folder, name), script, { mode: 0o755 })
    return join(home, folder, name)
  }
  const fromStore = put('ubuntu', 'chromium-browser', '#!/bin/sh\nexec /snap/bin/chromium "$@"\n')
  const edge = put('edge', 'microsoft-edge', '#!/bin/sh\nexec /opt/msedge "$@"\n')
  const find = (...folders: string[]) =>
    findBrowser({
      env: { PATH: folders.map((folder) => join(home, folder)).join(delimiter) },
      platform: 'linux',
    })
  // By name and by folder, the script from "ubuntu" comes first. Only its text puts it behind
  // Edge.
  expect(find('ubuntu', 'edge')).toBe(edge)
  expect(find('ubuntu')).toBe(fromStore)

  const [data, other] = [join(home, '.config', 'Orvella'), join(home, '.orvella-simulated', 'data')]
  expect(profilesFolder(edge, data, home)).toBe(data)
  const own = profilesFolder(fromStore, data, home)
  expect(own).toContain(join(home, 'snap', 'chromium', 'common', 'orvella-'))
  // The name of the folder contains a hash of the data folder, so two data folders never share
  // profiles here.
  expect(profilesFolder(fromStore, other, home)).not.toBe(own)
})
