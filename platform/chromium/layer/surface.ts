import css from './layer.css?inline'

/**
 * Where menus and dialogs are drawn: over everything, apart from the page's own styles, but in its colours and
 * fonts, which reach in by name.
 */
const home = document.createElement('orvella-desktop')
const root = home.attachShadow({ mode: 'open' })
const sheet = new CSSStyleSheet()
sheet.replaceSync(css)
root.adoptedStyleSheets = [sheet]
home.classList.toggle('alone', location.pathname === '/question')
document.documentElement.append(home)

export const surface = root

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
  surface.append(dialog)
  dialog.showModal()
  return () => {
    dialog.close()
    dialog.remove()
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
  }
}
