// Installs the packages if they are missing or differ from package-lock.json. Programs that need packages import this
// file first, and everything else with `import()`. Old versions of Node.js must understand this file's syntax, so that
// they can print which version is needed.
import { spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const list = 'package-lock.json'
const installedList = 'node_modules/.installed-from'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))
const [major, minor] = process.versions.node.split('.').map(Number)
// The versions that `engines` in package.json names.
if (major < 24 && !(major === 20 && minor >= 19) && !(major === 22 && minor >= 13))
  fail('Orvella needs Node.js 20.19, 22.13, or 24 and newer. Install one of them, then start again.')
const isComplete = existsSync(installedList)
if (!isComplete || !readFileSync(list).equals(readFileSync(installedList))) {
  // Uses `npm install` if packages are there already. `npm ci` would delete them first, while another Orvella may be
  // using them.
  const command = `npm ${isComplete ? 'install' : 'ci'} --no-audit --no-fund --loglevel=error`
  // On Windows, npm is a script that only a shell can start.
  const { status } = spawnSync(command, { shell: true, stdio: 'inherit' })
  if (status !== 0) fail("Orvella's packages could not be installed.")
  copyFileSync(list, installedList)
}

function fail(reason) {
  console.error(reason)
  process.exit(1)
}
