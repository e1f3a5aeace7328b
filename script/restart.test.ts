import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { inspect } from 'node:util'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { HostBridge } from '../shared/bridge'
import { guest, openOrvella } from './openOrvella'

declare const hostBridge: HostBridge

const signInFile = 'auth-session.json'
const wrongPassword = 'a-noisy-morning'

/** What pages and host have written to their consoles. */
const written: string[] = []

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation((...parts) => written.push(inspect(parts)))
  }
  orvella = await openOrvella()
  const { page } = orvella
  page.on('console', (message) => written.push(message.text()))
  await page.getByText('Sign In / Register').click()
  await page.getByText('Continue with Email').click()
  await page.getByLabel('Email').fill(guest.email)
  await page.getByLabel('Password').fill(wrongPassword)
  await page.keyboard.press('Enter')
  await page.getByText('Invalid login credentials').waitFor()
  await page.getByLabel('Password').fill(guest.password)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: guest.displayName }).waitFor()
  await page.evaluate(async () => {
    localStorage.setItem('orientation', '"portrait"')
    const selectedTVs = [{ ip: '192.168.77.99', name: 'Above the Sofa' }]
    await hostBridge.settings.updateTvPreferences({ selectedTVs })
  })
})
afterAll(() => orvella.end())

it('no password and no token is written down anywhere but in the sign-in file', async () => {
  const saved = JSON.parse(readFileSync(join(orvella.folder, 'data', signInFile), 'utf8')) as Record<
    string,
    string
  >
  const secrets = [guest.password, wrongPassword, saved.accessToken!, saved.refreshToken!]
  const files = readdirSync(orvella.folder, { recursive: true, withFileTypes: true })
    // The browser keeps the page's storage.
    .filter((entry) => entry.isFile() && !entry.parentPath.includes(join('data', 'window')))
    .filter(({ name }) => name !== signInFile)
    .map(({ parentPath, name }) => join(parentPath, name))
  const texts = [...written, ...files.map((file) => readFileSync(file, 'utf8'))]
  expect(written.join()).toContain('Login error:')
  expect(secrets.filter((secret) => texts.some((text) => text.includes(secret)))).toEqual([])
})

/** Who is signed in, and which TV is there. */
async function expectEverything() {
  for (const text of [guest.displayName, 'Above the Sofa']) {
    await orvella.page.getByText(text, { exact: true }).first().waitFor()
  }
}

it('the next start finds sign-in, TVs and choices', async () => {
  await orvella.restart()
  await expectEverything()
  await orvella.page.locator('body.orientation-portrait').waitFor()
})

it('a window that has lost all its storage, and its address, gets them from the host', async () => {
  const port = Number(new URL(orvella.page.url()).port)
  const stranger = createServer()
  await orvella.restart(async () => {
    rmSync(join(orvella.folder, 'data', 'window'), { recursive: true })
    // This process lives on, so the host would take it for the copy that still runs.
    rmSync(join(orvella.folder, 'data', 'running.json'))
    await new Promise<void>((resolve) => stranger.listen(port, '127.0.0.1', resolve))
  })
  await expectEverything()
  expect(new URL(orvella.page.url()).port).not.toBe(String(port))
  stranger.close()
})
