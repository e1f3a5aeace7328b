/** Also the host's default; addresses that an account has kept may name it during a run on another server. */
const publicOrigin = 'https://api.orvella.example'

/** The account server that the host works with, without a slash at the end. */
export function accountServerOrigin(): string {
  return (window.hostValues?.accountServer || publicOrigin).replace(/\/+$/, '')
}

export const accountServerHosts = () =>
  [accountServerOrigin(), publicOrigin].map((origin) => new URL(origin).host)

/** Stands in for a token while nobody is signed in. */
export const applicationIdentity = () => window.hostValues?.applicationIdentity ?? 'orvella-desktop'
