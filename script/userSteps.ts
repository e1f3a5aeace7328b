import type { Page } from 'playwright-core'
import type { HostBridge } from '../shared/bridge'
import { guest, type openOrvella } from './openOrvella'

declare const hostBridge: HostBridge

/**
 * Adds the TVs that a scan finds in the simulated home, with the orientation in which they hang, and signs the guest
 * in.
 */
export async function addTvsAndSignIn({
  page,
  home,
}: Awaited<ReturnType<typeof openOrvella>>): Promise<void> {
  const hangs = Object.fromEntries(home.tvs.map((tv) => [tv.ip, tv.behaviour.hangs]))
  await page.evaluate(async (hangs) => {
    const found = (await hostBridge.tvDiscovery.startScan()).sort((a, b) => a.ip.localeCompare(b.ip))
    const selectedTVs = found.map((tv) => ({ ...tv, orientation: hangs[tv.ip] }))
    await hostBridge.settings.updateTvPreferences({ selectedTVs, primaryTvIp: found[0]!.ip } as never)
  }, hangs)
  await page.reload()
  await signIn(page, guest)
  await page.getByLabel('Go to home').click()
}

/** Signs a user in through the window. Works only while nobody is signed in. */
export async function signIn(
  page: Page,
  { email, password }: Pick<typeof guest, 'email' | 'password'>,
): Promise<void> {
  await page.getByText('Sign in to create a collection').click()
  await page.getByRole('button', { name: /email/i }).click()
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill(password)
  await page.keyboard.press('Enter')
  await page.getByLabel('Create collection', { exact: true }).waitFor()
}

/** Drops files onto the window, as if they were dragged from a folder. */
export async function dropFiles(page: Page, files: string[]): Promise<void> {
  const browser = await page.context().newCDPSession(page)
  const data = { items: [], files, dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await browser.send('Input.dispatchDragEvent', { type, x: 500, y: 300, data })
  await browser.detach()
}

/** Waits until all pictures are loaded and all CSS transitions have ended. */
export async function waitForPicturesAndTransitions(page: Page): Promise<void> {
  await page.waitForFunction(
    () =>
      [...document.images].every(({ complete }) => complete) &&
      !document.getAnimations().some((animation) => animation instanceof CSSTransition),
  )
}
