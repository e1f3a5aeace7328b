import { SerialQueue } from '../../../shared/serialQueue'

/**
 * Limits how many pixels are processed at the same time. Several small pictures are processed together, while a picture
 * above the limit is processed alone. The pictures are started in the order of the calls.
 */
export class PixelBudget {
  private readonly queue = new SerialQueue()
  private taken = 0
  private onPixelsFreed = () => {}

  constructor(private readonly size: number) {}

  async runWhenItFits<T>(pixels: number, work: () => Promise<T>): Promise<T> {
    await this.queue.run(() => this.waitForRoom(pixels))
    try {
      return await work()
    } finally {
      this.taken -= pixels
      this.onPixelsFreed()
    }
  }

  private async waitForRoom(pixels: number): Promise<void> {
    while (this.taken > 0 && this.taken + pixels > this.size) {
      await new Promise<void>((resolve) => (this.onPixelsFreed = resolve))
    }
    this.taken += pixels
  }
}
