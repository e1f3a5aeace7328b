import type { PlatformName } from '../desktop'

export interface BrowserStart {
  profile: string
  address: string
  /** A browser without windows, for pages that nobody looks at. */
  headless: boolean
  /** Opens the address in the browser that runs on this profile already. */
  joins?: boolean
  bounds?: { left?: number; top?: number; width: number; height: number }
  /** Lets the page reach this machine only. */
  loopbackOnly: boolean
  /** Another door for a browser driver, in tests. */
  devToolsPort?: number
}

// The window talks to its host and to the addresses that the application names. Everything that the browser
// would say and ask of its own accord is off.
const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--no-pings',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-field-trial-config',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--metrics-recording-only',
  '--safebrowsing-disable-auto-update',
  '--hide-crash-restore-bubble',
  '--disable-features=AutofillServerCommunication,CertificateTransparencyComponentUpdater,MediaRouter,NetworkTimeServiceQuerying,OptimizationHints,Translate',
]

// Some of it can't be switched off. It finds nobody to talk to.
const UNHEARD = [
  '*.google.com',
  'update.googleapis.com',
  '*.gvt1.com',
  'edge.microsoft.com',
  '*.edge.skype.com',
]

const THIS_MACHINE = 'MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost'

// Root has no sandbox to offer; the second flag spares its user the warning about that.
const FOR_ROOT = ['--no-sandbox', '--test-type']

// A window that is covered or minimised goes on with its uploads at full speed.
const AWAKE = [
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
]

export function browserFlags(
  { profile, address, headless, joins, bounds, loopbackOnly, devToolsPort }: BrowserStart,
  { isRoot, platform }: { isRoot: boolean; platform: PlatformName },
): string[] {
  return [
    `--user-data-dir=${profile}`,
    ...(joins ? [] : ['--remote-debugging-pipe']),
    ...QUIET,
    ...AWAKE,
    // Otherwise the cookie with this run's secret would go to every other server on this machine.
    '--enable-features=EnablePortBoundCookies,EnableSchemeBoundCookies',
    // A window is dark before its page has drawn anything.
    '--force-dark-mode',
    // Between the last window and the next one.
    '--keep-alive-for-test',
    ...(platform === 'linux' ? ['--class=Orvella', '--password-store=basic'] : []),
    ...(platform === 'darwin' ? ['--use-mock-keychain'] : []),
    // Started by an administrator, it would start itself anew without our pipe.
    ...(platform === 'win32' ? ['--do-not-de-elevate'] : []),
    ...(isRoot ? FOR_ROOT : []),
    `--host-resolver-rules=${loopbackOnly ? THIS_MACHINE : UNHEARD.map((host) => `MAP ${host} ~NOTFOUND`).join(', ')}`,
    ...(devToolsPort === undefined || joins ? [] : [`--remote-debugging-port=${devToolsPort}`]),
    ...(bounds ? [`--window-size=${bounds.width},${bounds.height}`] : []),
    ...(bounds?.left === undefined ? [] : [`--window-position=${bounds.left},${bounds.top ?? 0}`]),
    ...(headless ? ['--headless=new', address] : [`--app=${address}`]),
  ]
}

/** For pages of others, which root opens in a browser window of their own. */
export const outsideFlags = (address: string, profile: string, loopbackOnly: boolean): string[] => [
  `--user-data-dir=${profile}`,
  ...QUIET,
  ...FOR_ROOT,
  ...(loopbackOnly ? [`--host-resolver-rules=${THIS_MACHINE}`] : []),
  address,
]
