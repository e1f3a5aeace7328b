import { createElement, createIconFromSvgPath } from './element'
import { drawMenu } from './menu'
import type { DrawnItem } from './messages'
import { addShadowRootToPage } from './modal'

const DOTS = 'M5 12h.01M12 12h.01M19 12h.01'

// CSS anchors keep the button over an element of the page, even if the page moves or replaces this element.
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
  /**
   * Returns the items of the tray's menu, which are shown below the other items. Called each time the menu opens. Null
   * if there is no tray.
   */
  trayItems: (() => Promise<DrawnItem[]>) | null
  onChosen(key: string): void
}

let remove = () => {}

/**
 * Adds a button that opens the application's and the tray's menu, because the window has no menu bar. The button covers
 * the page's element with the attribute `data-desktop-menu`. If there is no such element, the button is in the window's
 * top right corner.
 */
export function showMenuButton({ items, trayItems, onChosen }: Menus): void {
  remove()
  if (items.length === 0 && !trayItems) return
  const button = createElement(
    'button',
    { className: 'menu-button', attributes: { 'aria-label': 'Menu', 'aria-haspopup': 'menu' } },
    createIconFromSvgPath(DOTS),
  )
  const openMenu = async () => {
    const { right, bottom } = button.getBoundingClientRect()
    const tray = (await trayItems?.()) ?? []
    const separator: DrawnItem[] = tray.length > 0 ? [{ key: '', type: 'separator' }] : []
    drawMenu([...items, ...separator, ...tray], { x: right, y: bottom + 4 }, (key) => {
      if (key) onChosen(key)
    })
  }
  // The button doesn't take the focus, because the Edit menu works on the focused text field.
  button.addEventListener('mousedown', (event) => event.preventDefault())
  button.addEventListener('click', () => void openMenu())
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'F10' || event.shiftKey) return
    event.preventDefault()
    void openMenu()
  }
  addEventListener('keydown', onKey)
  const home = addShadowRootToPage('orvella-menu')
  home.append(button)
  remove = () => {
    removeEventListener('keydown', onKey)
    home.host.remove()
  }
}
