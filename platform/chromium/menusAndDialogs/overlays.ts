import type { WebSocket } from 'ws'
import type { DrawnItem, FromOverlay, OverlayRequest, Question, ToOverlay } from './overlay/messages'
import type { ChromiumWindow } from '../windows/window'

export interface OverlayEvents {
  onLoaded(window: ChromiumWindow): void
  onMoved(window: ChromiumWindow): void
  onChosen(key: string, window: ChromiumWindow): void
  onOutsideAddress(address: string): void
  answerRequest(request: OverlayRequest): Promise<unknown>
}

interface OpenQuestion {
  window: ChromiumWindow
  question: Question
  settle(answer: unknown): void
}

/**
 * Shows menus and dialogs in windows. The overlay, a script in each page, draws them over the page. A dialog stays open
 * when its page reloads, and ends without an answer when its window is closed or hidden.
 */
export class Overlays {
  /** The connections to each window's pages. There are several if the user has opened the window in several tabs. */
  private readonly sockets = new Map<ChromiumWindow, Set<WebSocket>>()
  private readonly questions = new Map<number, OpenQuestion>()
  private menu: ToOverlay | null = null
  private lastId = 0

  constructor(private readonly events: OverlayEvents) {}

  connect(window: ChromiumWindow, socket: WebSocket): void {
    const sockets = this.sockets.get(window) ?? new Set()
    this.sockets.set(window, sockets.add(socket))
    const reply = (message: ToOverlay) => socket.send(JSON.stringify(message))
    socket.on('message', (data) =>
      this.receive(window, JSON.parse((data as Buffer).toString()) as FromOverlay, reply),
    )
    socket.on('error', () => socket.terminate())
    socket.on('close', () => {
      sockets.delete(socket)
      if (sockets.size === 0) this.sockets.delete(window)
    })
    if (this.menu) reply(this.menu)
    for (const [id, { question, window: owner }] of this.questions) {
      if (owner === window) reply({ type: 'question', id, question })
    }
  }

  /**
   * Shows a dialog or a context menu, and resolves with the user's answer. Null if the window is closed or hidden
   * before the user answers.
   */
  ask(window: ChromiumWindow, question: Question): Promise<unknown> {
    return new Promise((resolve) => {
      const id = (this.lastId += 1)
      const settle = (answer: unknown) => {
        if (!this.questions.delete(id)) return
        this.send(window, { type: 'withdraw', id })
        resolve(answer)
      }
      this.questions.set(id, { window, question, settle })
      this.send(window, { type: 'question', id, question })
    })
  }

  /** Ends the dialogs and context menus of windows that are closed or hidden. */
  endQuestionsOfHiddenWindows(): void {
    for (const { window, settle } of this.questions.values()) {
      if (window.destroyed || !window.visible) settle(null)
    }
  }

  /** Orvella can't close tabs in the user's own browser. So tabs of a closed window show the newest window instead. */
  redirectTabsOfClosedWindows(): void {
    for (const window of this.sockets.keys()) if (window.destroyed) this.send(window, { type: 'move' })
  }

  showMenuButton(items: DrawnItem[], hasTray: boolean): void {
    this.menu = { type: 'menu', items, hasTray }
    for (const window of this.sockets.keys()) this.send(window, this.menu)
  }

  private send(window: ChromiumWindow, message: ToOverlay): void {
    for (const socket of this.sockets.get(window) ?? []) socket.send(JSON.stringify(message))
  }

  private receive(window: ChromiumWindow, message: FromOverlay, reply: (message: ToOverlay) => void): void {
    switch (message.type) {
      case 'loaded':
        return this.events.onLoaded(window)
      case 'moved':
        return this.events.onMoved(window)
      case 'answer':
        return this.questions.get(message.id)?.settle(message.value)
      case 'choose':
        return this.events.onChosen(message.key, window)
      case 'outside':
        return this.events.onOutsideAddress(message.address)
      case 'request':
        this.events.answerRequest(message.request).then(
          (value) => reply({ type: 'reply', id: message.id, value }),
          (error: Error) => reply({ type: 'reply', id: message.id, value: { problem: error.message } }),
        )
    }
  }
}
