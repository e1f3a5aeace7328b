// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'

it.each([
  ['Win32', { ctrlKey: true }, { h: true, p: true }],
  ['MacIntel', { metaKey: true }, { h: false, p: true }],
])(
  'on %s, Orvella blocks the shortcuts for history and printing, but not ⌘H',
  async (platform, command, blocked) => {
    // BROWSER_KEYS is built once, when the module loads, so each case needs a fresh import after
    // the platform is faked.
    vi.resetModules()
    vi.spyOn(navigator, 'platform', 'get').mockReturnValue(platform)
    const { handleMenuAndBlockBrowserShortcuts } = await import('./menuShortcuts')
    const listening = vi.spyOn(window, 'addEventListener')
    handleMenuAndBlockBrowserShortcuts(
      () => [],
      () => {},
    )
    // dispatchEvent returns false once a listener has called preventDefault, which only has an
    // effect on a cancelable event.
    const isBlocked = (key: string) =>
      !window.dispatchEvent(new KeyboardEvent('keydown', { key, ...command, cancelable: true }))
    expect({ h: isBlocked('h'), p: isBlocked('p') }).toEqual(blocked)
    // The window outlives the case, so its listener would still hear the next case's keys.
    removeEventListener('keydown', listening.mock.calls[0]![1] as EventListener)
  },
)
