import type { BuildMenu, DesktopTray, DesktopWindow, MenuItem } from '../../desktop'
import type { ChromiumWindow } from '../windows/window'
import { findItemByIndexPath, toDrawnItems } from './menuItems'
import { ROLES, type Application } from './menuRoles'
import type { DrawnItem } from './overlay/messages'
import type { Overlays } from './overlays'

const TRAY = 'tray:'

/** The application's menu, the tray's menu and context menus. Orvella draws all of them in its windows. */
export class Menus {
  private applicationMenu: MenuItem[] = []
  private buildTrayMenu: BuildMenu | null = null
  /** The tray's menu as a window has last shown it, to find the item that the user chooses. */
  private trayMenu: MenuItem[] = []

  constructor(
    private readonly overlays: Overlays,
    private readonly application: Application,
  ) {}

  setApplicationMenu(menu: MenuItem[]): void {
    this.applicationMenu = menu
    this.showMenuButton()
  }

  /**
   * Returns a tray whose menu is also part of the menu in the windows, because the icon may be missing or invisible.
   */
  createTray(icon: DesktopTray | null): DesktopTray {
    return {
      setMenu: (build) => {
        this.buildTrayMenu = build
        this.showMenuButton()
        icon?.setMenu(build)
      },
      refreshMenu: () => icon?.refreshMenu(),
    }
  }

  /**
   * Resolves with the id of the item that the user chooses, or with null if the user closes the menu without a choice.
   */
  async showContextMenu(menu: MenuItem[], owner: DesktopWindow): Promise<string | null> {
    const key = await this.overlays.ask(owner as ChromiumWindow, { kind: 'menu', items: toDrawnItems(menu) })
    const item = typeof key === 'string' ? findItemByIndexPath(menu, key) : undefined
    return item?.id ?? null
  }

  /** Builds the tray's menu, and returns its items for a window that is about to show them. */
  async createTrayMenuItems(): Promise<DrawnItem[]> {
    this.trayMenu = (await this.buildTrayMenu?.()) ?? []
    return toDrawnItems(this.trayMenu, TRAY)
  }

  /** Runs the item of the application's or the tray's menu that the user has chosen in a window. */
  runItem(key: string, window: ChromiumWindow): void {
    const item = key.startsWith(TRAY)
      ? findItemByIndexPath(this.trayMenu, key.slice(TRAY.length))
      : findItemByIndexPath(this.applicationMenu, key)
    if (item?.enabled === false) return
    item?.click?.()
    if (item?.role) ROLES[item.role]?.run(window, this.application)
  }

  private showMenuButton(): void {
    this.overlays.showMenuButton(toDrawnItems(this.applicationMenu), this.buildTrayMenu !== null)
  }
}
