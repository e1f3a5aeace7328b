interface Turn {
  isBackground: boolean
  isSlow: boolean
  start(): void
}

/**
 * Decides which pictures are worked on at the same time. Pictures that somebody waits for come before those of
 * background work. A picture that has become slow doesn't count, so that others needn't wait for it. But there are at
 * most as many slow pictures as others.
 */
export class PictureTurns {
  private readonly running = new Set<Turn>()
  private readonly waiting: Turn[] = []

  constructor(
    private readonly atOnce: number,
    private readonly slowAfterMs: number,
  ) {}

  async run<T>(isBackground: boolean, work: () => Promise<T>): Promise<T> {
    const turn: Turn = { isBackground, isSlow: false, start: () => {} }
    await new Promise<void>((resolve) => {
      turn.start = resolve
      this.waiting.push(turn)
      this.startNext()
    })
    const becomesSlow = setTimeout(() => {
      turn.isSlow = true
      this.startNext()
    }, this.slowAfterMs)
    becomesSlow.unref()
    try {
      return await work()
    } finally {
      clearTimeout(becomesSlow)
      this.running.delete(turn)
      this.startNext()
    }
  }

  private startNext(): void {
    for (;;) {
      const ordinary = [...this.running].filter(({ isSlow }) => !isSlow)
      if (ordinary.length >= this.atOnce || this.running.size >= 2 * this.atOnce) return
      // Background work never takes all places, so a person's picture usually starts at once.
      const hasRoomForBackground = ordinary.filter((turn) => turn.isBackground).length < this.atOnce / 2
      const next =
        this.waiting.find((turn) => !turn.isBackground) ??
        (hasRoomForBackground ? this.waiting[0] : undefined)
      if (!next) return
      this.waiting.splice(this.waiting.indexOf(next), 1)
      this.running.add(next)
      next.start()
    }
  }
}
