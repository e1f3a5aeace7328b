import { randomInt } from 'node:crypto'

export type Choice = 'allowed' | 'denied' | 'ignored'
export type TokenState = 'honoured' | 'forgotten'

interface Prompt {
  client: string
  answer(choice: Choice): void
  choice: Promise<Choice>
}

/** The clients that the TV has allowed, and the prompts that ask the user about new clients. */
export class Pairing {
  /** The names of the clients that an older TV has allowed. Newer TVs use `tokens` instead. */
  readonly allowed = new Set<string>()
  /**
   * The tokens that a newer TV has issued. Tokens of forgotten clients stay in this map, because the TV answers
   * forgotten and unknown tokens with different events.
   */
  readonly tokens = new Map<string, TokenState>()
  private readonly prompts: Prompt[] = []
  /** An answer that was given while there was no prompt. The next prompt gets it. */
  private decided: Choice | null = null

  constructor(private readonly changed: () => void) {}

  /** The name of the client that the current prompt is about. */
  get promptingClient(): string | null {
    return this.prompts[0]?.client ?? null
  }

  /** Asks the user whether to allow a client. Several requests from clients with the same name share one prompt. */
  showPrompt(clientName: string, timeoutMs: number): Promise<Choice> {
    const { decided } = this
    this.decided = null
    if (decided) return Promise.resolve(decided)
    const open = this.prompts.find((prompt) => prompt.client === clientName)
    if (open) return open.choice

    let settle: (choice: Choice) => void = () => undefined
    const choice = new Promise<Choice>((resolve) => {
      settle = resolve
    })
    const timer = setTimeout(() => prompt.answer('ignored'), timeoutMs)
    const prompt: Prompt = {
      client: clientName,
      choice,
      answer: (chosen) => {
        clearTimeout(timer)
        this.prompts.splice(this.prompts.indexOf(prompt), 1)
        settle(chosen)
        this.changed()
      },
    }
    this.prompts.push(prompt)
    this.changed()
    return choice
  }

  /** Answers the prompt on the screen. If there is none, the next prompt gets this answer at once. */
  answerCurrentOrNextPrompt(choice: Choice) {
    const [prompt] = this.prompts
    if (prompt) prompt.answer(choice)
    else this.decided = choice
  }

  /** Closes all prompts without an answer, and forgets an answer that was given for the next prompt. */
  dismissPrompts() {
    this.decided = null
    for (const prompt of [...this.prompts]) prompt.answer('ignored')
  }

  issueToken() {
    const token = String(randomInt(10_000_000, 99_999_999))
    this.tokens.set(token, 'honoured')
    return token
  }

  /** Acts as if the user had removed all clients from the TV's list of devices. */
  forgetClients() {
    this.allowed.clear()
    for (const token of this.tokens.keys()) this.tokens.set(token, 'forgotten')
  }
}
