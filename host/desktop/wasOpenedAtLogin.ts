import type { Host } from '../host'

/** Whether the system has started Orvella at login, or has asked it to start hidden. */
export function wasOpenedAtLogin({ desktop }: Pick<Host, 'desktop'>): boolean {
  const item = desktop.getLoginItem()
  return Boolean(item?.wasOpenedAtLogin || item?.wasOpenedAsHidden)
}
