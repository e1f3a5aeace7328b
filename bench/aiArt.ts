import { copyFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { HostBridge } from '../shared/bridge'
import { openOrvella } from '../script/openOrvella'
import { addTvsAndSignIn } from '../script/userSteps'
import { renderWork } from '../simulators/art/renderWork'
import { findWork } from '../simulators/art/works'
import type { Comparison } from './compareWithBaseline'

declare const hostBridge: HostBridge

const ROUNDS = 6

/**
 * Opens the AI art studio. The file dialog is replaced: it always returns a new photo of 24 megapixels, which the
 * browser hasn't cached.
 */
async function openStudio() {
  const orvella = await openOrvella()
  const { page, folder, desktop } = orvella
  const original = join(folder, 'photo.jpg')
  writeFileSync(original, await renderWork(findWork('sea-23')!, { width: 6000, height: 4000 }))
  let count = 0
  const nextPhoto = () => {
    const path = join(folder, `photo ${count++}.jpg`)
    copyFileSync(original, path)
    return path
  }
  desktop.showOpenDialog = () => Promise.resolve({ canceled: false, paths: [nextPhoto()] })
  await addTvsAndSignIn(orvella)
  await page.getByRole('link', { name: 'Create with AI' }).click()
  await page.getByRole('button', { name: /^Choose a photo/ }).click()
  await page.getByAltText('Your photo').waitFor()
  return { ...orvella, page, nextPhoto }
}

/**
 * The time from choosing a file until the photo is visible. Baseline: only loading a reduced copy of an equally large
 * photo into the page.
 */
export async function measureShowingChosenPhoto(): Promise<Comparison> {
  const { page, nextPhoto, end } = await openStudio()
  try {
    const sums = { ours: 0, baseline: 0 }
    for (let round = -2; round < ROUNDS; round++) {
      const ours = await page.evaluate(measureChangingPhoto)
      const baseline = await page.evaluate(measureLoadingCopy, nextPhoto())
      if (round < 0) continue
      sums.ours += ours
      sums.baseline += baseline
    }
    return sums
  } finally {
    await end()
  }
}

/**
 * Clicks "Change photo" and returns the time until the new photo is visible. Runs in the browser, so it can't use other
 * functions or variables of this file.
 */
async function measureChangingPhoto(): Promise<number> {
  const shown = () => document.querySelector<HTMLImageElement>('img[alt="Your photo"]')!
  const before = shown().src
  const button = [...document.querySelectorAll('button')].find((one) => one.textContent === 'Change photo')!
  const start = performance.now()
  button.click()
  while (shown().src === before || !shown().complete) await new Promise(requestAnimationFrame)
  return performance.now() - start
}

/**
 * Returns the time to load a reduced copy of the photo at `path`. Runs in the browser, so it can't use other functions
 * or variables of this file.
 */
async function measureLoadingCopy(path: string): Promise<number> {
  const start = performance.now()
  const image = new Image(900)
  image.src = `/local-file/${encodeURIComponent(path)}?width=1600`
  document.body.append(image)
  await new Promise((resolve) => (image.onload = resolve))
  await new Promise(requestAnimationFrame)
  const time = performance.now() - start
  image.remove()
  return time
}

/**
 * The time from a click on "Generate" until the recap dialog asks for confirmation. Baseline: only cropping and scaling
 * the photo on the host.
 */
export async function measureGenerateToRecapDialog(): Promise<Comparison> {
  const { page, nextPhoto, end } = await openStudio()
  try {
    await page.getByRole('button', { name: 'Choose a style' }).click()
    await page.getByRole('button', { name: 'Oil painting' }).click()
    const sums = { ours: 0, baseline: 0 }
    for (let round = -2; round < ROUNDS; round++) {
      const ours = await page.evaluate(measureOpeningRecap)
      // The dialog can't be closed in its first moment, because the user may have double-clicked "Generate".
      await page.waitForTimeout(500)
      await page.keyboard.press('Escape')
      await page.waitForTimeout(400)
      const baseline = await page.evaluate(measureCroppingOnHost, nextPhoto())
      if (round < 0) continue
      sums.ours += ours
      sums.baseline += baseline
    }
    return sums
  } finally {
    await end()
  }
}

/**
 * Clicks "Generate" and returns the time until the recap dialog is open. Runs in the browser, so it can't use other
 * functions or variables of this file.
 */
async function measureOpeningRecap(): Promise<number> {
  const find = (text: string) =>
    [...document.querySelectorAll('button')].find((one) => one.textContent?.startsWith(text))
  const start = performance.now()
  const asked = new Promise<void>((resolve) => {
    const look = () => {
      if (!find('Paint it')) return
      changes.disconnect()
      resolve()
    }
    const changes = new MutationObserver(look)
    changes.observe(document.body, { childList: true, subtree: true })
  })
  find('Generate')!.click()
  await asked
  return performance.now() - start
}

/**
 * Returns the time that the host needs to crop and scale a photo. Runs in the browser, so it can't use other functions
 * or variables of this file.
 */
async function measureCroppingOnHost(path: string): Promise<number> {
  const copy = await hostBridge.file.copyToTemp(path)
  const start = performance.now()
  const cut = await hostBridge.image.crop(copy, { x: 0, y: 312, width: 6000, height: 3375 })
  const scaled = await hostBridge.image.resize(cut, { width: 1536, height: 864 })
  const time = performance.now() - start
  await hostBridge.file.deleteTemp(scaled)
  return time
}
