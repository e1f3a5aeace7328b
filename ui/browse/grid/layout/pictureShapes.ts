import { jsonStorage } from '../../../window/jsonStorage'

const storageKey = 'artGrid.shapes'
const most = 3000
const saveAfterMs = 1000

/**
 * The shapes (width divided by height) of pictures whose records have no size or a wrong one. The key is a hash of the
 * picture's address. The shapes are stored, so that nothing moves when a collection is opened again, also after a
 * restart.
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

  /**
   * Stores a shape and returns whether it is new. Small differences are ignored: thumbnails are rounded to whole
   * pixels.
   */
  storeIfNew(key: string, shape: number): boolean {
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
