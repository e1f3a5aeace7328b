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

/** The console output of the pages and the host. */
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
    await hostBridge.settings.updatePicturePreferences({ orientationMode: 'portrait' })
    const selectedTVs = [{ ip: '192.168.77.99', name: 'Above the Sofa' }]
    await hostBridge.settings.updateTvPreferences({ selectedTVs })
  })
})
afterAll(() => orvella.end())

it('passwords and tokens are in no log, and in no file except the one that stores the sign-in', async () => {
  const saved = JSON.parse(readFileSync(join(orvella.folder, 'data', signInFile), 'utf8')) as Record<
    string,
    string
  >
  const secrets = [guest.password, wrongPassword, saved.accessToken!, saved.refreshToken!]
  const files = readdirSync(orvella.folder, { recursive: true, withFileTypes: true })
    // Skips the browser's profile, because Orvella's page also stores the sign-in there.
    .filter((entry) => entry.isFile() && !entry.parentPath.includes(join('data', 'window')))
    .filter(({ name }) => name !== signInFile)
    .map(({ parentPath, name }) => join(parentPath, name))
  const texts = [...written, ...files.map((file) => readFileSync(file, 'utf8'))]
  expect(written.join()).toContain('Login error:')
  expect(secrets.filter((secret) => texts.some((text) => text.includes(secret)))).toEqual([])
})

/** Waits until the window shows the signed-in user and the saved TV. */
async function expectUserAndTv() {
  for (const text of [guest.displayName, 'Above the Sofa']) {
    await orvella.page.getByText(text, { exact: true }).first().waitFor()
  }
}

it('sign-in, TVs and preferences are still there after a restart', async () => {
  await orvella.restart()
  await expectUserAndTv()
  await orvella.page.locator('body.orientation-portrait').waitFor()
})

it('while the window loads, it never offers a signed-in user to sign in', async () => {
  const { page } = orvella
  await page.addInitScript(() => {
    const look = () => {
      if (document.body?.innerText.includes('Sign In / Register'))
        document.documentElement.title = 'flickered'
      requestAnimationFrame(look)
    }
    look()
  })
  await page.reload()
  await expectUserAndTv()
  expect(await page.locator('html').getAttribute('title')).toBeNull()
})

it('a window that has lost its storage and its port gets the sign-in, the TVs and the preferences from the host', async () => {
  const port = Number(new URL(orvella.page.url()).port)
  const stranger = createServer()
  await orvella.restart(async () => {
    rmSync(join(orvella.folder, 'data', 'window'), { recursive: true })
    // Deletes the record of the earlier copy. It contains the id of the test's process, which is still running, and the
    // port that `stranger` is about to use. With this record, Orvella would conclude that the earlier copy is still
    // open.
    rmSync(join(orvella.folder, 'data', 'running.json'))
    await new Promise<void>((resolve) => stranger.listen(port, '127.0.0.1', resolve))
  })
  await expectUserAndTv()
  await orvella.page.locator('body.orientation-portrait').waitFor()
  expect(new URL(orvella.page.url()).port).not.toBe(String(port))
  stranger.close()
})

it('a screen whose code could not be loaded opens after "Try Again"', async () => {
  const { page } = orvella
  await page.route(/AutomationsScreen/, (route) => route.abort())
  await page.getByRole('link', { name: 'Automations' }).click()
  await page.getByText('This screen ran into a problem').waitFor()
  await page.unroute(/AutomationsScreen/)
  await page.getByRole('button', { name: 'Try Again' }).click()
  await page.getByRole('heading', { name: 'Automations' }).waitFor()
})
