import { SerialQueue } from '../../shared/serialQueue'

/**
 * Limits the pixels that are under way, not the number of pictures: small ones go side by side, and one larger than
 * all the room goes alone. They begin in the order they came.
 */
export class PixelRoom {
  private readonly entrance = new SerialQueue()
  private taken = 0
  private noteLeaving = () => {}

  constructor(private readonly size: number) {}

  async run<T>(pixels: number, work: () => Promise<T>): Promise<T> {
    await this.entrance.run(() => this.enter(pixels))
    try {
      return await work()
    } finally {
      this.taken -= pixels
      this.noteLeaving()
    }
  }

  private async enter(pixels: number): Promise<void> {
    while (this.taken > 0 && this.taken + pixels > this.size) {
      await new Promise<void>((resolve) => (this.noteLeaving = resolve))
    }
    this.taken += pixels
  }
}
