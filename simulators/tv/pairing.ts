import { randomInt } from 'node:crypto'

export type Choice = 'allowed' | 'denied' | 'ignored'
export type TokenState = 'honoured' | 'forgotten'

interface Prompt {
  client: string
  answer(choice: Choice): void
  choice: Promise<Choice>
}

/** Whom the TV lets in, and the question on its screen. */
export class Pairing {
  /** Names of the clients that an older TV knows. */
  readonly allowed = new Set<string>()
  /** What newer TVs handed out; a token that the TV has forgotten stays known as such. */
  readonly tokens = new Map<string, TokenState>()
  private readonly prompts: Prompt[] = []
  /** The choice that was made before the TV asked. */
  private decided: Choice | null = null

  constructor(private readonly changed: () => void) {}

  /** The name of the client that the screen asks about. */
  get asking(): string | null {
    return this.prompts[0]?.client ?? null
  }

  /** Asks the person in front of the TV. Who comes under the same name shares the question. */
  ask(client: string, timeoutMs: number): Promise<Choice> {
    const { decided } = this
    this.decided = null
    if (decided) return Promise.resolve(decided)
    const open = this.prompts.find((prompt) => prompt.client === client)
    if (open) return open.choice

    let settle: (choice: Choice) => void = () => undefined
    const choice = new Promise<Choice>((resolve) => {
      settle = resolve
    })
    const timer = setTimeout(() => prompt.answer('ignored'), timeoutMs)
    const prompt: Prompt = {
      client,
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

  /** Answers the question on the screen, or the next one when there is none yet. */
  choose(choice: Choice) {
    const [prompt] = this.prompts
    if (prompt) prompt.answer(choice)
    else this.decided = choice
  }

  /** Takes every question off the screen. */
  dismiss() {
    this.decided = null
    for (const prompt of [...this.prompts]) prompt.answer('ignored')
  }

  newToken() {
    const token = String(randomInt(10_000_000, 99_999_999))
    this.tokens.set(token, 'honoured')
    return token
  }

  /** As when the client is taken off the TV's list of devices. */
  forget() {
    this.allowed.clear()
    for (const token of this.tokens.keys()) this.tokens.set(token, 'forgotten')
  }
}
