/**
 * The default account server. Picture addresses that are stored on an account can lead to this server, even if Orvella
 * uses another one now.
 */
const publicOrigin = 'https://api.orvella.example'

/** The address of the account server that the host uses, without a slash at the end. */
export function accountServerOrigin(): string {
  return (window.hostValues?.accountServer || publicOrigin).replace(/\/+$/, '')
}

/** The host names of the account server in use and of the public one. */
export const accountServerHosts = (): string[] =>
  [accountServerOrigin(), publicOrigin].map((origin) => new URL(origin).host)

/**
 * The `Authorization` header of requests while nobody is signed in. It tells the server only which application asks.
 */
export const authorizationWhenSignedOut = () => window.hostValues?.applicationIdentity ?? 'orvella-desktop'
