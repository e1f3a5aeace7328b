import { jsonStorage } from '../../window/jsonStorage'

const storageKey = 'artGrid.shapes'
const most = 3000
const saveAfterMs = 1000

/**
 * The shapes of pictures whose records don't tell their size, or a wrong one, width by height. The hash of a picture's
 * address is its key. They are kept, so that a collection stands still when it is opened again, also after a restart.
 */
class PictureShapes {
  private readonly shapes = new Map(
    Object.entries(jsonStorage.get<Record<string, number>>(storageKey, {}) ?? {}),
  )
  private isSaving = false

  get(key: string | null): number | undefined {
    const shape = key ? this.shapes.get(key) : undefined
    return typeof shape === 'number' && shape > 0 ? shape : undefined
  }

  /** Answers whether that is news. A picture and its thumbnail differ by a pixel or so. */
  note(key: string, shape: number): boolean {
    const isKnown = Math.abs((this.get(key) ?? 0) - shape) < shape / 100
    if (!(shape > 0) || isKnown) return false
    this.shapes.set(key, Math.round(shape * 1000) / 1000)
    if (!this.isSaving) setTimeout(() => this.save(), saveAfterMs)
    this.isSaving = true
    return true
  }

  private save(): void {
    this.isSaving = false
    jsonStorage.set(storageKey, Object.fromEntries([...this.shapes].slice(-most)))
  }
}

export const pictureShapes = new PictureShapes()
