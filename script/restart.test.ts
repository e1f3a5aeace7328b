import { rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { HostBridge } from '../shared/bridge'
import { guest, openOrvella } from './openOrvella'

declare const hostBridge: HostBridge

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  orvella = await openOrvella()
  const { page } = orvella
  await page.getByText('Sign In / Register').click()
  await page.getByText('Continue with Email').click()
  await page.getByLabel('Email').fill(guest.email)
  await page.getByLabel('Password').fill(guest.password)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: guest.displayName }).waitFor()
  await page.evaluate(async () => {
    localStorage.setItem('orientation', '"portrait"')
    const selectedTVs = [{ ip: '192.168.77.99', name: 'Above the Sofa' }]
    await hostBridge.settings.updateTvPreferences({ selectedTVs })
  })
}, 60_000)
afterAll(() => orvella.end())

/** Who is signed in, and which TV is there. */
async function expectEverything() {
  for (const text of [guest.displayName, 'Above the Sofa']) {
    await orvella.page.getByText(text, { exact: true }).first().waitFor()
  }
}

it('the next start finds sign-in, TVs and choices', async () => {
  await orvella.restart()
  await expectEverything()
  expect(await orvella.page.evaluate(() => document.body.className)).toContain('portrait')
}, 60_000)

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
}, 60_000)
