import { PHOTOS_BEING_SAVED_MESSAGE } from '../../../shared/bridge/library'
import { codedError } from '../../../shared/errorCodes'
import { SerialQueue } from '../../../shared/serialQueue'

/** A running task that writes pictures into a collection's folder. */
export interface PhotoWrite {
  readonly collectionId: string
  readonly isConversion: boolean
  /** True if the collection was deleted after the task had begun. The task's pictures must be deleted, too. */
  isOrphan: boolean
}

/** Makes sure that no folder of the library is moved while pictures are written into it. */
export class WritesAndFolderMoves {
  private readonly running = new Set<PhotoWrite>()
  private readonly moves = new SerialQueue()

  /** Runs a task that writes pictures. It starts when no folder is being moved. */
  async runWrite<T>(
    collectionId: string,
    task: (write: PhotoWrite) => Promise<T>,
    { isConversion = false } = {},
  ): Promise<T> {
    while (this.moves.size > 0) await this.moves.waitForTasksQueuedSoFar()
    const write: PhotoWrite = { collectionId, isConversion, isOrphan: false }
    this.running.add(write)
    try {
      return await task(write)
    } finally {
      this.running.delete(write)
    }
  }

  /** Resolves when no folder is being moved. */
  async waitUntilNothingMoves(): Promise<void> {
    while (this.moves.size > 0) await this.moves.waitForTasksQueuedSoFar()
  }

  /**
   * Runs a task that may move folders. The task must call `throwIfWriting` before it moves a folder. New writes wait
   * until the task has ended.
   */
  runWhileNewWritesWait<T>(task: () => Promise<T>): Promise<T> {
    return this.moves.run(task)
  }

  /** Throws while pictures are being written into this collection, or into any collection if no id is given. */
  throwIfWriting(collectionId?: string): void {
    if (collectionId === undefined ? this.running.size > 0 : this.isWriting(collectionId)) {
      throw codedError('PHOTOS_BEING_SAVED', PHOTOS_BEING_SAVED_MESSAGE)
    }
  }

  isWriting(collectionId: string): boolean {
    return [...this.running].some((write) => write.collectionId === collectionId)
  }

  isConverting(collectionId: string): boolean {
    return [...this.running].some((write) => write.isConversion && write.collectionId === collectionId)
  }

  markWritesAsOrphans(collectionId: string): void {
    for (const write of this.running) if (write.collectionId === collectionId) write.isOrphan = true
  }
}
