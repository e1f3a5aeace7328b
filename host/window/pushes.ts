import type { Desktop, DesktopPage, DesktopWindow } from '../../platform/desktop'
import type { EventName, EventPayload } from '../../shared/bridge'
import type { HostWindows } from './hostWindows'
import { pushEvent } from './pageChannel'

export type MenuEvent = Extract<EventName, `menu.${string}`>

/** Sends events to windows. An event is dropped if the window's page isn't loaded. */
export class Pushes {
  constructor(
    private readonly desktop: Desktop,
    private readonly windows: HostWindows,
  ) {}

  /** Sends an event to the main window, or to the onboarding window while there is no main window. */
  toMainOrOnboardingWindow<N extends EventName>(name: N, ...payload: EventPayload<N>): void {
    pushEvent(this.windows.mainOrOnboardingWindow()?.page, name, ...payload)
  }

  /** Sends an event to the page that has sent a request. For requests of AI apps, `page` is the main window's page. */
  toAskingPage<N extends EventName>(page: DesktopPage | null, name: N, ...payload: EventPayload<N>): void {
    pushEvent(page, name, ...payload)
  }

  /** Sends an event to the given window only. */
  toWindow<N extends EventName>(window: DesktopWindow, name: N, ...payload: EventPayload<N>): void {
    pushEvent(window.page, name, ...payload)
  }

  toAllWindows<N extends EventName>(name: N, ...payload: EventPayload<N>): void {
    for (const window of this.desktop.windows()) pushEvent(window.page, name, ...payload)
  }
}
