import { expect, it } from 'vitest'
import { browserFlags } from './browserFlags'
import { BrowserProcess } from './browserProcess'

const events = {
  onTabClosed: () => {},
  onTabCrashed: () => {},
  onLeavingRefused: () => {},
  onOutsideAddress: () => {},
  onExit: () => {},
}

/** A script that acts as a browser: it answers the first command, and then crashes before it has opened a window. */
const crashingBrowser = `
  const { Socket } = require('node:net')
  new Socket({ fd: 3 }).once('data', (data) => {
    const { id } = JSON.parse(data.toString().split('\\0')[0])
    new Socket({ fd: 4 }).write(JSON.stringify({ id, result: {} }) + '\\0')
    setTimeout(() => process.exit(1), 100)
  })`

it('the wait for a new window ends when the browser crashes', async () => {
  const program = ['-e', crashingBrowser]
  const browser = await BrowserProcess.start(process.execPath, program, 'http://127.0.0.1', events)
  await expect(browser.waitForNewTab('http://127.0.0.1/enter/1', 'http://127.0.0.1/')).rejects.toThrow(
    'The browser has ended',
  )
})

it('Edge stays connected to Orvella on Windows, even if Windows runs it in a compatibility mode', async () => {
  // Acts like Edge, which restarts itself unless it gets this flag. The first process then ends.
  const edge = `if (process.argv.includes('--edge-skip-compat-layer-relaunch')) {${crashingBrowser}}`
  const start = { profile: '', address: '', headless: false, loopbackOnly: true }
  const flags = browserFlags(start, { isRoot: false, platform: 'win32' })
  await BrowserProcess.start(process.execPath, ['-e', edge, '--', ...flags], 'http://127.0.0.1', events)
})
