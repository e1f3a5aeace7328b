import type { DesktopPage } from '../../platform/desktop'
import { bridgeGroups, hiddenRequests } from '../../shared/bridge'
import type { AnyHandlerName, HandlerAnswer, HandlerArguments } from '../../shared/bridge'
import { messageOf } from '../../shared/messageOf'

export interface RequestContext {
  /** The page that asks, or the main window's when an assistant does; null without one. */
  readonly page: DesktopPage | null
  /** Nobody sits in front of such a request: no dialogs. */
  readonly fromAssistant: boolean
}

export type Handler<N extends AnyHandlerName> = (
  context: RequestContext,
  ...args: HandlerArguments<N>
) => HandlerAnswer<N> | Promise<HandlerAnswer<N>>

/** Some members of the bridge with what answers them; a group may be spread over several such tables. */
export type Handlers = { readonly [N in AnyHandlerName]?: Handler<N> }

type AnyHandler = (context: RequestContext, ...args: unknown[]) => unknown

/** Every request by its name. The window and the assistant reach the very same handlers. */
export class HandlerRegistry {
  private readonly handlers = new Map<string, AnyHandler>()

  handle<N extends AnyHandlerName>(name: N, handler: Handler<N>): void {
    if (this.handlers.has(name)) throw new Error(`${name} has a handler already`)
    // What a page sends is only as good as the page: handlers check what matters to them.
    this.handlers.set(name, handler as AnyHandler)
  }

  handleAll(handlers: Handlers): void {
    for (const [name, handler] of Object.entries(handlers)) {
      this.handle(name as AnyHandlerName, handler as Handler<AnyHandlerName>)
    }
  }

  has(name: string): boolean {
    return this.handlers.has(name)
  }

  async call(name: string, context: RequestContext, args: unknown[]): Promise<unknown> {
    return this.find(name)(context, ...args)
  }

  /** The page's script stands still meanwhile, so a failure is an answer too. */
  callSynchronous(name: string, args: unknown[]): unknown {
    try {
      return this.find(name)({ page: null, fromAssistant: false }, ...args)
    } catch (error) {
      const message = messageOf(error)
      console.error(`[Bridge] ${name} failed: ${message}`)
      return { ok: false, error: message }
    }
  }

  private find(name: string): AnyHandler {
    const handler = this.handlers.get(name)
    if (!handler) throw new Error(`No handler for ${name}`)
    return handler
  }
}

/** Every name that a handler can stand behind. */
export const contractNames: ReadonlySet<string> = new Set([
  ...Object.entries(bridgeGroups).flatMap(([group, members]) =>
    Object.entries(members)
      .filter(([, { kind }]) => kind === 'request' || kind === 'synchronous' || kind === 'oneway')
      .map(([member]) => `${group}.${member}`),
  ),
  ...Object.keys(hiddenRequests),
])
