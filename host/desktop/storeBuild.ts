import type { Desktop } from '../../platform/desktop'

type Build = Pick<Desktop, 'buildKind'>

export const isMacAppStore = ({ buildKind }: Build): boolean => buildKind === 'mac-app-store'
export const isWindowsStore = ({ buildKind }: Build): boolean => buildKind === 'microsoft-store'
export const isStoreBuild = (build: Build): boolean => isMacAppStore(build) || isWindowsStore(build)

/** The Mac App Store build signs in through a native program, not through the browser. */
export const shouldUseNativeMacOAuth = (desktop: Pick<Desktop, 'buildKind' | 'platform'>): boolean =>
  desktop.platform === 'darwin' && isMacAppStore(desktop)
