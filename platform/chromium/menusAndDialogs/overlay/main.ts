// The overlay: a script in each of Orvella's pages that draws menus and dialogs over the page, because a browser's
// window has no menu bar. It also handles the menu's keyboard shortcuts and links to other sites.

import { drawOpenDialog, drawSaveDialog } from './fileDialog'
import { handleMenuAndBlockBrowserShortcuts } from './menuShortcuts'
import { drawMenu } from './menu'
import type { Place } from './menu'
import { showMenuButton } from './menuButton'
import { drawMessageBox } from './messageBox'
import type { DrawnItem, FromOverlay, OverlayRequest, Question, ToOverlay } from './messages'

const socket = new WebSocket(`ws://${location.host}/overlay${location.search}`)
const unsent: FromOverlay[] = []
const replies = new Map<number, (value: unknown) => void>()
const open = new Map<number, () => void>()
let menu: DrawnItem[] = []
let pointer: Place = { x: 0, y: 0 }
let lastRequest = 0

function send(message: FromOverlay): void {
  if (socket.readyState === WebSocket.CONNECTING) unsent.push(message)
  else if (socket.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message))
}

function ask(request: OverlayRequest): Promise<unknown> {
  return new Promise((resolve) => {
    lastRequest += 1
    replies.set(lastRequest, resolve)
    send({ type: 'request', id: lastRequest, request })
  })
}

function showQuestion(id: number, question: Question): () => void {
  const answer = (value: unknown) => {
    open.delete(id)
    send({ type: 'answer', id, value })
  }
  switch (question.kind) {
    case 'message':
      return drawMessageBox(question.options, answer)
    case 'menu':
      return drawMenu(question.items, pointer, answer)
    case 'open':
      return drawOpenDialog(question.options, { folder: question.folder, ask, onAnswer: answer })
    case 'save':
      return drawSaveDialog(question.options, question.name, {
        folder: question.folder,
        ask,
        onAnswer: (paths) => answer(paths?.[0] ?? null),
      })
  }
}

socket.addEventListener('open', () => unsent.splice(0).forEach(send))
socket.addEventListener('message', ({ data }: MessageEvent<string>) => {
  const message = JSON.parse(data) as ToOverlay
  switch (message.type) {
    case 'menu':
      menu = message.items
      showMenuButton({
        items: menu,
        trayItems: message.hasTray ? async () => (await ask({ about: 'tray-menu' })) as DrawnItem[] : null,
        onChosen: sendChosenItem,
      })
      break
    case 'question':
      open.set(message.id, showQuestion(message.id, message.question))
      break
    case 'withdraw':
      open.get(message.id)?.()
      open.delete(message.id)
      break
    case 'move':
      location.replace('/')
      break
    case 'reply':
      replies.get(message.id)?.(message.value)
      replies.delete(message.id)
  }
})

// Tells the user that Orvella has ended. Only a page in the user's own browser stays open long enough to show this.
socket.addEventListener('close', () => {
  const detail = 'Start it again, then open the address that it prints.'
  drawMessageBox({ message: 'Orvella has stopped.', detail, buttons: ['OK'] }, () => {})
})

function sendChosenItem(key: string): void {
  send({ type: 'choose', key })
}

addEventListener('load', () => send({ type: 'loaded' }))

// Browsers don't report when the user moves a window. But one of the events below often follows, so the host reads the
// window's position after each of them.
let rest: ReturnType<typeof setTimeout> | undefined
for (const name of ['resize', 'pointerenter', 'visibilitychange', 'blur'] as const) {
  const target = name === 'visibilitychange' || name === 'pointerenter' ? document.documentElement : window
  target.addEventListener(name, () => {
    clearTimeout(rest)
    rest = setTimeout(() => send({ type: 'moved' }), 150)
  })
}

addEventListener('pointermove', ({ clientX: x, clientY: y }) => (pointer = { x, y }), { passive: true })
// If the user opens a context menu with a key, the menu appears at the focused element and not at the mouse pointer.
addEventListener('contextmenu', ({ clientX: x, clientY: y }) => (pointer = { x, y }), { capture: true })

handleMenuAndBlockBrowserShortcuts(() => menu, sendChosenItem)

addEventListener('contextmenu', (event) => {
  const target = event.composedPath()[0]
  const isText = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
  if (!isText && !getSelection()?.toString()) event.preventDefault()
})

addEventListener('click', (event) => {
  const link = event.composedPath().find((part) => part instanceof HTMLAnchorElement)
  if (!link?.href || event.defaultPrevented) return
  if (new URL(link.href).origin === location.origin && link.target !== '_blank') return
  event.preventDefault()
  send({ type: 'outside', address: link.href })
})

window.open = (address) => {
  if (address) send({ type: 'outside', address: new URL(address, location.href).href })
  return null
}

// If the user dropped a file beside the page's drop areas, the browser would open this file in place of the page.
for (const name of ['dragover', 'drop'] as const) {
  addEventListener(name, (event) => {
    if (event.defaultPrevented) return
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
  })
}
