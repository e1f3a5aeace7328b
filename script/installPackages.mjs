// Installs the packages if they are missing or differ from package-lock.json. All npm scripts run this file first. A
// program that imports this file must load everything else with `import()`, because Node.js would look for statically
// imported packages before this file has installed them. Old versions of Node.js must understand this file's syntax, so
// that they can print which version is needed.
import { spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const list = 'package-lock.json'
const installedList = 'node_modules/.installed-from'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))
const [major, minor] = process.versions.node.split('.').map(Number)
// The same versions as in the field `engines` of package.json.
if (major < 24 && !(major === 20 && minor >= 19) && !(major === 22 && minor >= 13))
  fail('Orvella needs Node.js 20.19, 22.13, or 24 and newer. Install one of them, then start again.')
const isComplete = existsSync(installedList)
if (!isComplete || !readFileSync(list).equals(readFileSync(installedList))) {
  // `npm ci` deletes all packages before it installs them. If there are packages already, another Orvella may be using
  // them, so `npm install` updates them in place.
  const command = `npm ${isComplete ? 'install' : 'ci'} --no-audit --no-fund --loglevel=error`
  // On Windows, npm is a script that only a shell can start.
  const { status } = spawnSync(command, {
    shell: true,
    stdio: 'inherit',
    // Some virus scanners replace the certificates of websites by their own, which only the system knows.
    env: { NODE_USE_SYSTEM_CA: '1', ...process.env },
  })
  if (status !== 0) fail("Orvella's packages could not be installed.")
  copyFileSync(list, installedList)
}

function fail(reason) {
  console.error(reason)
  process.exit(1)
}
