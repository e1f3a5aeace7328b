/** Sends questions to pages. Each question has a number, and the page returns it with the answer. */
export class PageQuestions<Answer> {
  private readonly waiting = new Map<number, (answer: Answer) => void>()
  private lastId = 0

  get isWaiting(): boolean {
    return this.waiting.size > 0
  }

  /**
   * Asks a question and resolves with the answer. `sendQuestion` must send the question together with the given id. It
   * may throw if there is no page.
   */
  async ask(sendQuestion: (id: number) => void, timeoutMs: number): Promise<Answer> {
    const id = (this.lastId += 1)
    let timer: NodeJS.Timeout | undefined
    try {
      return await new Promise((resolve, reject) => {
        const giveUp = () => reject(new Error("Orvella's window didn't answer in time."))
        timer = setTimeout(giveUp, timeoutMs)
        this.waiting.set(id, resolve)
        sendQuestion(id)
      })
    } finally {
      clearTimeout(timer)
      this.waiting.delete(id)
    }
  }

  /** Ignores an answer that comes after the time limit. */
  receiveAnswer(id: number, answer: Answer): void {
    this.waiting.get(id)?.(answer)
  }
}
