import type { Desktop } from '../../platform/desktop'

/** Whether the system has started Orvella at login, or has asked it to start hidden. */
export function wasOpenedAtLogin({ desktop }: { desktop: Desktop }): boolean {
  const item = desktop.getLoginItem()
  return Boolean(item?.wasOpenedAtLogin || item?.wasOpenedAsHidden)
}
