import type { PlatformName } from '../../desktop'

export interface BrowserStart {
  profile: string
  address: string
  /** Starts a browser without visible windows, for hidden pages and for tests. */
  headless: boolean
  /** True if a browser already runs on this profile. That browser then opens another window with the address. */
  joins?: boolean
  bounds?: { left?: number; top?: number; width: number; height: number }
  /** True for tests and simulated homes. The page can then connect only to this computer. */
  loopbackOnly: boolean
  /** A port over which tests can control the browser. */
  devToolsPort?: number
}

// Turns off most things that a browser does besides showing pages, such as reports, updates and questions to the user.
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
  // Hides a warning about unsupported flags, such as `--host-resolver-rules` and `--no-sandbox`, at each start.
  '--test-type',
  // `msForceBrowserSignIn` makes Edge ask some users to sign in to it first. `TcpPortRandomizationWin` makes a few
  // connections fail on Windows.
  '--disable-features=AutofillServerCommunication,CertificateTransparencyComponentUpdater,MediaRouter,NetworkTimeServiceQuerying,OptimizationHints,SpareRendererForSitePerProcess,TcpPortRandomizationWin,WebUIOmniboxAimPopup,WebUIOmniboxFullPopup,WebUIOmniboxPopup,msForceBrowserSignIn',
]

// Browsers send some requests to their makers that no flag can turn off. So Orvella blocks the servers that get them.
const BLOCKED_HOSTS = [
  '*.google.com',
  'update.googleapis.com',
  '*.gvt1.com',
  'edge.microsoft.com',
  '*.edge.skype.com',
]

const THIS_MACHINE = 'MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost'

// The browser's sandbox doesn't work if Orvella runs as root.
const FOR_ROOT = ['--no-sandbox']

// Keeps uploads fast while the window is covered or minimised.
const NO_THROTTLING = [
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
]

// Without these flags, browsers on Windows restart themselves if Orvella runs with administrator rights, and Edge can
// also do so if Windows runs it in a compatibility mode. The new process would have no pipe to Orvella.
const WITHOUT_RESTART = ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch']

/** Without this flag, a headless browser's screen has only 800 x 600 pixels, and no window can be larger. */
const HEADLESS_SCREEN = '--screen-info={1920x1080}'

export function browserFlags(
  { profile, address, headless, joins, bounds, loopbackOnly, devToolsPort }: BrowserStart,
  { isRoot, platform }: { isRoot: boolean; platform: PlatformName },
): string[] {
  return [
    `--user-data-dir=${profile}`,
    ...(joins ? [] : ['--remote-debugging-pipe']),
    ...QUIET,
    ...NO_THROTTLING,
    // Sends a cookie only to the port that has set it. Without this, other servers on this computer would also get the
    // cookie that gives access to Orvella's server.
    '--enable-features=EnablePortBoundCookies,EnableSchemeBoundCookies',
    // Keeps the window dark until its page has drawn something.
    '--force-dark-mode',
    // Keeps the browser running after its last window was closed, because another window may open soon.
    '--keep-alive-for-test',
    ...(platform === 'linux' ? ['--class=Orvella', '--password-store=basic'] : []),
    ...(platform === 'darwin' ? ['--use-mock-keychain'] : []),
    ...(platform === 'win32' ? WITHOUT_RESTART : []),
    ...(isRoot ? FOR_ROOT : []),
    `--host-resolver-rules=${loopbackOnly ? THIS_MACHINE : BLOCKED_HOSTS.map((host) => `MAP ${host} ~NOTFOUND`).join(', ')}`,
    ...(devToolsPort === undefined || joins ? [] : [`--remote-debugging-port=${devToolsPort}`]),
    ...(bounds ? [`--window-size=${bounds.width},${bounds.height}`] : []),
    ...(bounds?.left === undefined ? [] : [`--window-position=${bounds.left},${bounds.top ?? 0}`]),
    ...(headless ? ['--headless=new', HEADLESS_SCREEN, address] : [`--app=${address}`]),
  ]
}

/** Returns the flags of the separate browser that opens links to other sites if Orvella runs as root. */
export const rootFlagsForOutsideLink = (
  address: string,
  profile: string,
  loopbackOnly: boolean,
): string[] => [
  `--user-data-dir=${profile}`,
  ...QUIET,
  ...FOR_ROOT,
  ...(loopbackOnly ? [`--host-resolver-rules=${THIS_MACHINE}`] : []),
  address,
]
