/** The expiry time of an access token in milliseconds since the epoch. Null if the token doesn't contain it. */
export function getTokenExpiry(token: string | null | undefined): number | null {
  try {
    const payload = (token ?? '').split('.')[1] ?? ''
    const { exp } = JSON.parse(atob(payload.replaceAll('-', '+').replaceAll('_', '/'))) as { exp?: unknown }
    return typeof exp === 'number' && Number.isFinite(exp) ? exp * 1000 : null
  } catch {
    return null
  }
}
