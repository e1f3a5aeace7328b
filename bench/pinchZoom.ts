import type { Comparison } from './compareWithBaseline'
import { openSamplesPage } from './samplesPage'

const FRAMES = 90

/**
 * The time per frame while the user zooms a grid of 2,000 thumbnails with two fingers. Baseline: scaling the grid with
 * CSS.
 */
export async function measurePinchZoom(): Promise<Comparison> {
  const { page, showTile, close } = await openSamplesPage({ tiles: 2000 })
  try {
    await showTile('tile-300')
    await page.waitForTimeout(500)
    return await page.evaluate(async (frames) => {
      const grid = document.querySelector<HTMLElement>('[data-zoom-grid]')!
      const frame = () => new Promise(requestAnimationFrame)
      const measure = async (draw: (index: number) => void) => {
        await frame()
        const start = performance.now()
        for (let index = 0; index < frames; index++) {
          draw(index)
          await frame()
        }
        return (performance.now() - start) / frames
      }
      const inAndOut = (index: number) => (index % 30 < 15 ? -1 : 1)

      const ours = await measure((index) => {
        const event = { deltaY: inAndOut(index), clientX: 700, clientY: 450, ctrlKey: true }
        grid.dispatchEvent(new WheelEvent('wheel', { ...event, bubbles: true, cancelable: true }))
      })
      await new Promise((resolve) => setTimeout(resolve, 600))

      let travel = 0
      grid.style.willChange = 'transform'
      const baseline = await measure((index) => {
        travel -= inAndOut(index)
        grid.style.transform = `scale(${Math.exp(travel / 100)})`
      })
      return { ours, baseline }
    }, FRAMES)
  } finally {
    await close()
  }
}
