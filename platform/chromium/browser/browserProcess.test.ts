import { expect, it } from 'vitest'
import { BrowserProcess } from './browserProcess'

/** A script that acts as a browser: it answers the first command, and then crashes before it has opened a window. */
const crashingBrowser = `
  const { Socket } = require('node:net')
  new Socket({ fd: 3 }).once('data', (data) => {
    const { id } = JSON.parse(data.toString().split('\\0')[0])
    new Socket({ fd: 4 }).write(JSON.stringify({ id, result: {} }) + '\\0')
    setTimeout(() => process.exit(1), 100)
  })`

it('the wait for a new window ends when the browser crashes', async () => {
  const browser = await BrowserProcess.start(process.execPath, ['-e', crashingBrowser], 'http://127.0.0.1', {
    onTabClosed: () => {},
    onTabCrashed: () => {},
    onLeavingRefused: () => {},
    onOutsideAddress: () => {},
    onExit: () => {},
  })
  await expect(browser.waitForNewTab('http://127.0.0.1/enter/1', 'http://127.0.0.1/')).rejects.toThrow(
    'The browser has ended',
  )
})
