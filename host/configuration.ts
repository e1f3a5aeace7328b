import { OAUTH_CALLBACK_PORT } from './account/signInLinks'

/** What the makers decide at build time and a person may change for one run. Read once, at start. */
export interface Configuration {
  /** ORVELLA_DEV=1: a data folder of its own, no onboarding, developer tools, a local account server. */
  developmentMode: boolean
  /** ORVELLA_SMOKE_TEST=1: says that it starts, and ends. */
  smokeTest: boolean
  /** ORVELLA_LAN=real: the home network and the public account server. Otherwise nothing leaves this machine. */
  opensRealNetwork: boolean
  /** API_BASE_URL: the account server, for host and page alike. */
  accountServer: string
  /** ORVELLA_PHOTO_SERVICE: where the photo service keeps its pictures. */
  photoService: string
  /** ORVELLA_APP_IDENTITY: how the application makes itself known to its account server. */
  applicationIdentity: string
  /** ORVELLA_SIGN_IN_PORT: where the browser comes back to after a sign-in with Google or Apple. */
  signInPort: number
  /** APP_RELEASE_CHANNEL */
  releaseChannel: string
  /** ORVELLA_UPDATE_FEED and ORVELLA_UPDATE_KEY, the public one as PEM: without them a build doesn't update itself. */
  updateFeed: string
  updateKey: string
  /** ORVELLA_CHAT_WEBHOOK: whoever has this address can post to the makers' chat. Empty for no chat. */
  chatWebhook: string
  /** ORVELLA_WEBSITE: the makers' own page. */
  website: string
  /** ORVELLA_SUPPORT_ADDRESS: where people write to for help. */
  supportAddress: string
  /** ORVELLA_STORE_KEY: keeps the store's file from being read at a glance. */
  storeKey: string
}

export function readConfiguration(env: NodeJS.ProcessEnv = process.env): Configuration {
  const developmentMode = env.ORVELLA_DEV === '1'
  const opensRealNetwork = env.ORVELLA_LAN === 'real'
  const usesPublicServer = opensRealNetwork && !developmentMode
  const accountServer =
    env.API_BASE_URL || (usesPublicServer ? 'https://api.orvella.example' : 'http://127.0.0.1:3002')
  // A simulated account server has the pictures as well.
  const photoService =
    env.ORVELLA_PHOTO_SERVICE || (opensRealNetwork ? 'https://images.unsplash.com' : accountServer)
  return {
    developmentMode,
    opensRealNetwork,
    smokeTest: env.ORVELLA_SMOKE_TEST === '1',
    accountServer: accountServer.replace(/\/+$/, ''),
    photoService: photoService.replace(/\/+$/, ''),
    applicationIdentity: env.ORVELLA_APP_IDENTITY || 'orvella-desktop',
    signInPort: Number(env.ORVELLA_SIGN_IN_PORT) || OAUTH_CALLBACK_PORT,
    releaseChannel: env.APP_RELEASE_CHANNEL || 'latest',
    updateFeed: env.ORVELLA_UPDATE_FEED || '',
    updateKey: env.ORVELLA_UPDATE_KEY || '',
    chatWebhook: env.ORVELLA_CHAT_WEBHOOK || '',
    website: env.ORVELLA_WEBSITE || 'https://orvella.example',
    supportAddress: env.ORVELLA_SUPPORT_ADDRESS || 'support@orvella.example',
    storeKey: env.ORVELLA_STORE_KEY || 'lumen-dusk-vaulty-keeping',
  }
}
