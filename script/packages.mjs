// Installs the packages when they are missing or other than their list says. Whoever needs them loads this first and
// everything else by `import()`. Old versions of Node.js must be able to read it, so that they can say what is wrong.
import { spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const list = 'package-lock.json'
const installedList = 'node_modules/.installed-from'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))
if (parseInt(process.versions.node) < 20)
  fail('Orvella needs Node.js 20 or newer. Install it, then start again.')
const isComplete = existsSync(installedList)
if (!isComplete || !readFileSync(list).equals(readFileSync(installedList))) {
  // Packages that are complete stay in use meanwhile.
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
