import css from './layer.css?inline'

const sheet = new CSSStyleSheet()
sheet.replaceSync(css)

/** A place apart from the page's own styles, but in its colours and fonts, which reach in by name. */
export function createSurface(name: string): ShadowRoot {
  const home = document.createElement(name)
  const root = home.attachShadow({ mode: 'open' })
  root.adoptedStyleSheets = [sheet]
  home.classList.toggle('alone', location.pathname === '/question')
  document.documentElement.append(home)
  return root
}

/** Where menus and dialogs are drawn. */
const surface = createSurface('orvella-desktop')

/**
 * Shows a dialog over the page, which can't be used meanwhile, and gives the focus back afterwards. `onEscape`
 * is called when the user turns it away.
 */
export function present(dialog: HTMLDialogElement, onEscape: () => void): () => void {
  const before = document.activeElement
  dialog.addEventListener('cancel', (event) => {
    event.preventDefault()
    onEscape()
  })
  // Keys that are meant for the dialog are none of the page's business.
  dialog.addEventListener('keydown', (event) => event.stopPropagation())
  // Whoever has double-clicked what opened it has answered nothing yet.
  let isUsed = false
  const onPress = (event: MouseEvent) => {
    isUsed ||= event.detail < 2
    if (isUsed) return
    event.preventDefault()
    event.stopPropagation()
  }
  dialog.addEventListener('mousedown', onPress, true)
  dialog.addEventListener('click', onPress, true)
  surface.append(dialog)
  dialog.showModal()
  return () => {
    dialog.close()
    dialog.remove()
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
  }
}
