interface Turn {
  isBackground: boolean
  isSlow: boolean
  start(isTrial: boolean): void
}

/**
 * Thrown by a picture's work if the picture was on trial and has turned out to be slow. The work then begins again
 * later. See `PictureQueue`.
 */
export class TrialEnded extends Error {}

/**
 * Decides which pictures are worked on next. Usually, `atOnce` pictures are worked on at the same time. Slow ones don't
 * count, so they don't delay the others, but altogether there are never more than twice `atOnce`. Pictures that a user
 * waits for come before those of background work.
 *
 * The last free place is for trials: a picture must leave it as soon as it is slow, and begins again later in another
 * place. So an ordinary photo doesn't wait for minutes, however many slow pictures there are.
 */
export class PictureQueue {
  private readonly running = new Set<Turn>()
  private readonly waiting: Turn[] = []

  constructor(
    private readonly atOnce: number,
    private readonly slowAfterMs: number,
  ) {}

  /**
   * Calls `work` when it is the picture's turn. If `work` has to throw `TrialEnded` because it is slow, it is called
   * again later.
   */
  async runInTurn<T>(
    isBackground: boolean,
    work: (mustThrowTrialEndedIfSlow: boolean) => Promise<T>,
  ): Promise<T> {
    const turn: Turn = { isBackground, isSlow: false, start: () => {} }
    for (;;) {
      const isTrial = await new Promise<boolean>((resolve) => {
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
        return await work(isTrial)
      } catch (error) {
        if (!(error instanceof TrialEnded)) throw error
        turn.isSlow = true
      } finally {
        clearTimeout(becomesSlow)
        this.running.delete(turn)
        this.startNext()
      }
    }
  }

  private startNext(): void {
    for (;;) {
      const ordinary = [...this.running].filter(({ isSlow }) => !isSlow)
      const freePlaces = 2 * this.atOnce - this.running.size
      if (ordinary.length >= this.atOnce || freePlaces === 0) return
      const isTrial = freePlaces === 1
      const possible = isTrial ? this.waiting.filter(({ isSlow }) => !isSlow) : this.waiting
      // Background work gets at most half of the ordinary places, so a person's picture usually starts at once.
      const hasRoomForBackground = ordinary.filter((turn) => turn.isBackground).length < this.atOnce / 2
      const next =
        possible.find((turn) => !turn.isBackground) ?? (hasRoomForBackground ? possible[0] : undefined)
      if (!next) return
      this.waiting.splice(this.waiting.indexOf(next), 1)
      this.running.add(next)
      next.start(isTrial)
    }
  }
}
