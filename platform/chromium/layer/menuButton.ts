import { element, icon } from './element'
import { showMenu } from './menu'
import type { DrawnItem } from './messages'
import { createSurface } from './surface'

const DOTS = 'M5 12h.01M12 12h.01M19 12h.01'

// The page may draw its room late, move it or draw it anew: the browser itself keeps the button there.
const place = new CSSStyleSheet()
place.replaceSync(`
  [data-desktop-menu] { anchor-name: --desktop-menu; }
  orvella-menu { position: fixed; z-index: 90; top: 8px; left: calc(100vw - 40px); }
  orvella-menu {
    position-anchor: --desktop-menu;
    top: anchor(top, 8px);
    left: anchor(left, calc(100vw - 40px));
  }
`)
document.adoptedStyleSheets.push(place)

interface Menus {
  items: DrawnItem[]
  /** The tray's menu, on a system without a place for trays. Built anew at each opening. */
  trayItems: (() => Promise<DrawnItem[]>) | null
  onChosen(key: string): void
}

let remove = () => {}

/**
 * The window has no menu bar of its own: one button opens all menus. It stands where the page leaves room for it,
 * in an element marked `data-desktop-menu`, else in the corner.
 */
export function placeMenuButton({ items, trayItems, onChosen }: Menus): void {
  remove()
  if (items.length === 0 && !trayItems) return
  const button = element(
    'button',
    { className: 'menu-button', attributes: { 'aria-label': 'Menu', 'aria-haspopup': 'menu' } },
    icon(DOTS),
  )
  const openMenu = async () => {
    const { right, bottom } = button.getBoundingClientRect()
    const tray = (await trayItems?.()) ?? []
    const separator: DrawnItem[] = tray.length > 0 ? [{ key: '', type: 'separator' }] : []
    showMenu([...items, ...separator, ...tray], { x: right, y: bottom + 4 }, (key) => {
      if (key) onChosen(key)
    })
  }
  // The field in use keeps the focus: the Edit menu works on it.
  button.addEventListener('mousedown', (event) => event.preventDefault())
  button.addEventListener('click', () => void openMenu())
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'F10' || event.shiftKey) return
    event.preventDefault()
    void openMenu()
  }
  addEventListener('keydown', onKey)
  const home = createSurface('orvella-menu')
  home.append(button)
  remove = () => {
    removeEventListener('keydown', onKey)
    home.host.remove()
  }
}
