import { randomInt } from 'node:crypto'

export type Choice = 'allowed' | 'denied' | 'ignored'
export type TokenState = 'honoured' | 'forgotten'

interface Prompt {
  client: string
  answer(choice: Choice): void
  choice: Promise<Choice>
}

/** Which clients the TV has allowed, and the prompt on its screen. */
export class Pairing {
  /** The names of the clients that an older TV has allowed. */
  readonly allowed = new Set<string>()
  /** The tokens that a newer TV has issued. Forgotten ones stay, because the TV refuses them with another event. */
  readonly tokens = new Map<string, TokenState>()
  private readonly prompts: Prompt[] = []
  /** An answer that was given before the TV asked. */
  private decided: Choice | null = null

  constructor(private readonly changed: () => void) {}

  /** The name of the client that the current prompt is about. */
  get promptingClient(): string | null {
    return this.prompts[0]?.client ?? null
  }

  /** Asks the person in front of the TV. Several requests with the same name share one prompt. */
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

  /** Answers the prompt on the screen or, if there is none, the next one. */
  answerPrompt(choice: Choice) {
    const [prompt] = this.prompts
    if (prompt) prompt.answer(choice)
    else this.decided = choice
  }

  /** Closes all prompts without an answer. */
  dismissPrompts() {
    this.decided = null
    for (const prompt of [...this.prompts]) prompt.answer('ignored')
  }

  issueToken() {
    const token = String(randomInt(10_000_000, 99_999_999))
    this.tokens.set(token, 'honoured')
    return token
  }

  /** Acts as if a person had removed all clients from the TV's list of devices. */
  forgetClients() {
    this.allowed.clear()
    for (const token of this.tokens.keys()) this.tokens.set(token, 'forgotten')
  }
}
