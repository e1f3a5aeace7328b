import { OAUTH_CALLBACK_PORT } from './signIn/signInLinks'

/**
 * The developers' settings. Environment variables can change them for a single run. They are read once, at the start.
 */
export interface Configuration {
  /**
   * ORVELLA_DEV=1: skips onboarding and opens the developer tools. By default, Orvella then uses a separate data folder
   * and a local account server.
   */
  developmentMode: boolean
  /** ORVELLA_SMOKE_TEST=1: only checks that the application can start, and exits. */
  smokeTest: boolean
  /**
   * ORVELLA_LAN=real: allows connections to the home network and the internet. Without it, nothing leaves this
   * computer.
   */
  opensRealNetwork: boolean
  /** API_BASE_URL: the account server, for host and page alike. */
  accountServer: string
  /** ORVELLA_PHOTO_SERVICE: the server from which Unsplash's pictures are loaded. */
  photoService: string
  /** ORVELLA_APP_IDENTITY: the name by which the application identifies itself to the account server. */
  applicationIdentity: string
  /** ORVELLA_SIGN_IN_PORT: the local port to which the browser returns after a sign-in with Google or Apple. */
  signInPort: number
  /** APP_RELEASE_CHANNEL: the name of the release channel, for reports to the developers. */
  releaseChannel: string
  /**
   * ORVELLA_UPDATE_FEED and ORVELLA_UPDATE_KEY: the web address that describes the latest release, and the public key
   * (PEM) for checking its signature. Orvella can only update itself if both are set.
   */
  updateFeed: string
  updateKey: string
  /** ORVELLA_CHAT_WEBHOOK: a secret address for posting to the developers' chat. Empty if there is no chat. */
  chatWebhook: string
  /** ORVELLA_WEBSITE: the developers' website. */
  website: string
  /** ORVELLA_SUPPORT_ADDRESS: the mail address for users who need help. */
  supportAddress: string
  /**
   * The website and the mail address in one text, if they are set. Museums get it with each request for a picture,
   * because some refuse requests without a contact address.
   */
  contact: string
  /** ORVELLA_STORE_KEY: encrypts the file of the key-value store, so that it isn't plain text. */
  storeKey: string
}

export function readConfiguration(env: NodeJS.ProcessEnv = process.env): Configuration {
  const developmentMode = env.ORVELLA_DEV === '1'
  const opensRealNetwork = env.ORVELLA_LAN === 'real'
  const usesPublicServer = opensRealNetwork && !developmentMode
  const accountServer =
    env.API_BASE_URL || (usesPublicServer ? 'https://api.orvella.example' : 'http://127.0.0.1:3002')
  // Without the real network, the photo service's pictures come from the simulated account server.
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
    contact: [env.ORVELLA_WEBSITE, env.ORVELLA_SUPPORT_ADDRESS].filter(Boolean).join('; '),
    storeKey: env.ORVELLA_STORE_KEY || 'lumen-dusk-vaulty-keeping',
  }
}
