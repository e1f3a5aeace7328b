/** What the makers decide at build time and a person may change for one run. Read once, at start. */
export interface Configuration {
  /** ORVELLA_DEV=1: a data folder of its own, no onboarding, developer tools, a local account server. */
  developmentMode: boolean
  /** ORVELLA_SMOKE_TEST=1: says that it starts, and ends. */
  smokeTest: boolean
  /** API_BASE_URL: the account server, for host and page alike. */
  accountServer: string
  /** APP_RELEASE_CHANNEL */
  releaseChannel: string
  /** ORVELLA_STORE_KEY: keeps the store's file from being read at a glance. */
  storeKey: string
}

export function readConfiguration(env: NodeJS.ProcessEnv = process.env): Configuration {
  const developmentMode = env.ORVELLA_DEV === '1'
  return {
    developmentMode,
    smokeTest: env.ORVELLA_SMOKE_TEST === '1',
    accountServer:
      env.API_BASE_URL || (developmentMode ? 'http://127.0.0.1:3002' : 'https://api.orvella.example'),
    releaseChannel: env.APP_RELEASE_CHANNEL || 'latest',
    storeKey: env.ORVELLA_STORE_KEY || 'lumen-dusk-vaulty-keeping',
  }
}

export const dataFolderName = ({ developmentMode }: Configuration): string =>
  developmentMode ? 'Orvella Dev' : 'Orvella'
