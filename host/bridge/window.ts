import { finishOnboarding, showOnboardingAtNextStart } from '../desktop/applicationWindows'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const windowHandlers = (host: Host): Handlers => ({
  'window.minimize': () => host.windows.mainOrOnboardingWindow()?.minimize(),
  'window.maximize': () => {
    const window = host.windows.mainOrOnboardingWindow()
    if (window?.maximized) window.unmaximize()
    else window?.maximize()
  },
  'window.close': () => host.windows.mainOrOnboardingWindow()?.close(),
  'window.finishOnboarding': () => finishOnboarding(host),
  'window.onboardingReset': () => showOnboardingAtNextStart(host),
  'window.setBusy': ({ page }, isBusy) => {
    const { busyPages } = host.quitting
    if (page && isBusy) busyPages.add(page)
    else if (page) busyPages.delete(page)
  },
  'window.tellIfPageEnds': ({ page }, text, isUnfinished) => {
    if (page) host.userMessages.tellIfPageEnds(page, text, isUnfinished)
  },
  'window.takeUserMessages': () => host.userMessages.takeUnread(),
  'page.pathOfFile': async ({ page }, held) =>
    host.files.pathOrEmptyIfContentIsNeeded(await page?.window.pathOfHeldFile(held)),
})
