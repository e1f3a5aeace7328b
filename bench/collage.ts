import type { Page } from 'playwright-core'
import { compareWithBaseline, type Comparison } from './compareWithBaseline'
import { countRerenderedElements, renderTrackerScript } from './rerenders'
import { openSamplesPage } from './samplesPage'

const FRAMES = 60

const openEditor = async (page: Page, photos: number) => {
  await page.getByRole('button', { name: `Collage of ${photos} photos` }).click()
  await page.locator('[data-slot="7"]').waitFor()
  await page.getByRole('region', { name: 'Photos' }).getByRole('listitem').first().waitFor()
}
const closeEditor = (page: Page) => page.getByRole('button', { name: 'Cancel' }).click()

/** Opening and closing the collage editor with 2,000 photos in its tray. Baseline: the same with 50 photos. */
export async function measureCollageEditorWithManyPhotos(): Promise<Comparison> {
  const samples = await openSamplesPage()
  const { page } = samples
  const openAndClose = (photos: number) => async () => {
    await openEditor(page, photos)
    await closeEditor(page)
  }
  try {
    return await compareWithBaseline(15, openAndClose(2000), openAndClose(50))
  } finally {
    await samples.close()
  }
}

/**
 * Counts how often React renders the page while the user drags a divider between two photos of a collage, and how many
 * photos in the tray it renders again. Returns the sum. The tray has 2,000 photos. Baseline: one rendering of the page
 * per frame, and no photo.
 */
export async function countRenderingsWhileDividerMoves(): Promise<Comparison> {
  const samples = await openSamplesPage()
  const { page } = samples
  try {
    await page.addInitScript(renderTrackerScript)
    await page.reload()
    await openEditor(page, 2000)
    await page.waitForTimeout(1000)
    let commits = 0
    const photos = await countRerenderedElements(page, '[aria-label="Photos"] li', async () => {
      commits = await page.evaluate(dragDivider, FRAMES)
    })
    return { ours: commits + photos, baseline: FRAMES }
  } finally {
    await samples.close()
  }
}

/**
 * Drags a divider and returns how often the page was rendered. Moves the pointer several times per frame, as real mice
 * do. Runs in the browser, so it can't use other functions or variables of this file.
 */
async function dragDivider(frames: number): Promise<number> {
  const hook = Reflect.get(window, '__REACT_DEVTOOLS_GLOBAL_HOOK__') as Record<
    string,
    (...args: unknown[]) => void
  >
  const note = hook.onCommitFiberRoot!
  let commits = 0
  hook.onCommitFiberRoot = (...args) => {
    commits += 1
    note(...args)
  }
  const handle = document.querySelector<HTMLElement>('[aria-label="Resize left and right photos"]')!
  handle.setPointerCapture = () => {}
  const { left, top } = handle.getBoundingClientRect()
  const sendPointerEvent = (type: string, x: number) =>
    handle.dispatchEvent(new PointerEvent(type, { clientX: left + x, clientY: top, bubbles: true }))
  sendPointerEvent('pointerdown', 0)
  for (let frame = 1; frame <= frames; frame++) {
    for (const part of [0, 0.3, 0.6]) sendPointerEvent('pointermove', frame + part)
    await new Promise(requestAnimationFrame)
  }
  await new Promise((resolve) => setTimeout(resolve, 100))
  sendPointerEvent('pointerup', frames)
  return commits
}
