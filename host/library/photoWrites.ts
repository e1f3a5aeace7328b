import { photosAreBeingSaved } from '../../shared/bridge/library'
import { SerialQueue } from '../../shared/serialQueue'

/** One conversion, append or save while it writes pictures into the folder of a collection. */
export interface PhotoWrite {
  readonly collectionId: string
  readonly isConversion: boolean
  /** The collection was deleted meanwhile: what is written for it has no place any more. */
  isOrphan: boolean
}

/** Keeps folders where they are while pictures are written into them. */
export class PhotoWrites {
  private readonly running = new Set<PhotoWrite>()
  private readonly moves = new SerialQueue()

  /** Begins once no folder is on the move. */
  async write<T>(
    collectionId: string,
    task: (write: PhotoWrite) => Promise<T>,
    { isConversion = false } = {},
  ): Promise<T> {
    while (this.moves.size > 0) await this.moves.idle()
    const write: PhotoWrite = { collectionId, isConversion, isOrphan: false }
    this.running.add(write)
    try {
      return await task(write)
    } finally {
      this.running.delete(write)
    }
  }

  /** Settles in a moment at which no folder is on the move. */
  async whenStill(): Promise<void> {
    while (this.moves.size > 0) await this.moves.idle()
  }

  /** What may move folders. It calls `refuseWhileWriting` before it does, and new pictures wait for its end. */
  move<T>(task: () => Promise<T>): Promise<T> {
    return this.moves.run(task)
  }

  /** For one collection, or for all of them. */
  refuseWhileWriting(collectionId?: string): void {
    const writes = [...this.running]
    if (writes.some((write) => collectionId === undefined || write.collectionId === collectionId)) {
      throw new Error(photosAreBeingSaved)
    }
  }

  isConverting(collectionId: string): boolean {
    return [...this.running].some((write) => write.isConversion && write.collectionId === collectionId)
  }

  collectionDeleted(collectionId: string): void {
    for (const write of this.running) if (write.collectionId === collectionId) write.isOrphan = true
  }
}
