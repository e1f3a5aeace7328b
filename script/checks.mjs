import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildAll } from './build.mjs'

const checks = {
  types: ['typescript/bin/tsc', '--noEmit', '-p', '.'],
  lint: ['eslint/bin/eslint.js', '--cache', '--cache-location', 'node_modules/.cache/eslint/', '.'],
  format: ['prettier/bin/prettier.cjs', '--cache', '--log-level', 'warn', '--check', '.'],
  unused: ['knip/bin/knip.js'],
  'used only by tests': ['knip/bin/knip.js', '--production'],
}

/**
 * Runs a program from node_modules and resolves to whether it succeeded. Prints the program's output at once if `loud`
 * is true, otherwise only after a failure.
 */
function run([program, ...args], { loud = false } = {}) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [join('node_modules', program), ...args], {
      stdio: ['ignore', loud ? 'inherit' : 'pipe', loud ? 'inherit' : 'pipe'],
      env,
    })
    const said = []
    child.stdout?.on('data', (data) => said.push(data))
    child.stderr?.on('data', (data) => said.push(data))
    child.on('close', (code) => {
      if (code !== 0) process.stdout.write(Buffer.concat(said))
      resolve(code === 0)
    })
  })
}

// All temporary folders of the tests are created in this folder, which is deleted at the end.
const folder = mkdtempSync(join(tmpdir(), 'orvella-tests-'))
process.env.TMPDIR = process.env.TEMP = process.env.TMP = folder
// The environment variables for the checks and the tests, copied before `buildAll` changes NODE_ENV.
const env = { ...process.env }
const results = join(folder, 'results.json')
let passed = 0
let failed = 0

await buildAll()
const outcomes = Object.entries(checks).map(async ([name, command]) => {
  const isFine = await run(command)
  console.log(`${isFine ? '✓' : '✗'} ${name}`)
  if (isFine) passed += 1
  else failed += 1
})
const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${results}`]
const isGreen = await run(['vitest/vitest.mjs', 'run', ...reporters, ...process.argv.slice(2)], {
  loud: true,
})
await Promise.all(outcomes)

if (existsSync(results)) {
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(results, 'utf8'))
  // Test files that failed although none of their tests did, for example because of an error in `beforeAll`.
  const failedAround = testResults.filter(
    ({ status, assertionResults }) =>
      status === 'failed' && assertionResults.every((test) => test.status !== 'failed'),
  )
  passed += numPassedTests
  failed += numFailedTests + failedAround.length
}
if (!isGreen && failed === 0) failed = 1
rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
console.log(`${passed} passed, ${failed} failed`)
process.exit(failed === 0 ? 0 : 1)
