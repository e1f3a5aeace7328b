import type { DesktopPage } from '../../platform/desktop'
import type { AnyHandlerName, HandlerAnswer, HandlerArguments } from '../../shared/bridge'
import { codedError } from '../../shared/errorCodes'
import { messageOf } from '../../shared/messageOf'

export interface RequestContext {
  /**
   * The page that sent the request. If an AI assistant sent it, this is the main window's page, or null if that page
   * isn't loaded. Also null for synchronous requests.
   */
  readonly page: DesktopPage | null
  /**
   * True if the request comes from an AI assistant. The handler of such a request must not open a dialog, because the
   * user is possibly not at the computer.
   */
  readonly fromAssistant: boolean
}

export type Handler<N extends AnyHandlerName> = (
  context: RequestContext,
  ...args: HandlerArguments<N>
) => HandlerAnswer<N> | Promise<HandlerAnswer<N>>

/** A table of handlers by the names of the requests that they answer, such as "scenes.list". */
export type Handlers = { readonly [N in AnyHandlerName]?: Handler<N> }

type AnyHandler = (context: RequestContext, ...args: unknown[]) => unknown

/** The handlers of all requests, by name. The window and AI assistants use the same handlers. */
export class HandlerRegistry {
  private readonly handlers = new Map<string, AnyHandler>()

  private register<N extends AnyHandlerName>(name: N, handler: Handler<N>): void {
    if (this.handlers.has(name)) throw new Error(`${name} has a handler already`)
    // Nothing checks the types of arguments at run time, so each handler checks the arguments that could do harm.
    this.handlers.set(name, handler as AnyHandler)
  }

  registerAll(handlers: Handlers): void {
    for (const [name, handler] of Object.entries(handlers)) {
      this.register(name as AnyHandlerName, handler as Handler<AnyHandlerName>)
    }
  }

  has(name: string): boolean {
    return this.handlers.has(name)
  }

  async call(name: string, context: RequestContext, args: unknown[]): Promise<unknown> {
    return this.find(name)(context, ...args)
  }

  /**
   * Answers a request that blocks the page's script until the answer arrives, so its handler mustn't be asynchronous. A
   * failure is returned as a value instead of being thrown.
   */
  callSynchronousOrReturnFailure(name: string, args: unknown[]): unknown {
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
    if (!handler) throw codedError('NO_HANDLER', `No handler for ${name}`)
    return handler
  }
}
