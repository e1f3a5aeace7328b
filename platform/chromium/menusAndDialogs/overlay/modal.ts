import css from './overlay.css?inline'

const sheet = new CSSStyleSheet()
sheet.replaceSync(css)

/**
 * Adds an element to the page, and returns its shadow root. The page's styles don't affect its content, which can still
 * use the page's CSS variables for colours and fonts.
 */
export function addShadowRootToPage(elementName: string): ShadowRoot {
  const home = document.createElement(elementName)
  const root = home.attachShadow({ mode: 'open' })
  root.adoptedStyleSheets = [sheet]
  home.classList.toggle('alone', location.pathname === '/question')
  document.documentElement.append(home)
  return root
}

/** Where menus and dialogs are drawn. */
const surface = addShadowRootToPage('orvella-desktop')

/**
 * Shows a dialog over the page, which can't be used until the dialog closes. Returns a function that closes it and
 * restores the focus. `onEscape` is called when the user presses Escape, which alone doesn't close the dialog.
 */
export function openModal(dialog: HTMLDialogElement, onEscape: () => void): () => void {
  const before = document.activeElement
  dialog.addEventListener('cancel', (event) => {
    event.preventDefault()
    onEscape()
  })
  // The page must not react to keys and mouse buttons that are pressed in the dialog.
  dialog.addEventListener('keydown', (event) => event.stopPropagation())
  dialog.addEventListener('mouseup', (event) => event.stopPropagation())
  // If a double-click has opened the dialog, the second click must not answer the dialog.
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
