import type { ArtModeCheckResult, TvRecord } from '../../../shared/bridge/tv'
import type { TvConnection } from '../connection/tvConnection'

/** How long the check waits for the TV's viewer to choose Allow. */
const APPROVAL_MS = 45_000

/**
 * Finds out whether a Samsung TV that isn't a Frame has Art Mode. The TV's device information doesn't contain this, so
 * the check connects to the TV and asks. The TV may then show its Allow question.
 */
export async function checkArtModeSupport(
  tv: TvRecord | null | undefined,
  makeConnection: () => TvConnection,
): Promise<ArtModeCheckResult> {
  if (!tv?.ip) return { supported: false, reason: 'no-tv' }
  const connection = makeConnection()
  const timer = setTimeout(() => connection.disconnectForGood(), APPROVAL_MS)
  try {
    await connection.connect(tv)
    const status = await connection.settings.getArtmodeStatusOrLastKnown().catch(() => null)
    const artMode = status?.value ?? status?.status
    if (artMode != null) return { supported: true, artMode: String(artMode) }
    const apiVersion = await connection.art.getApiVersionOrAssumed()
    if (!connection.art.apiVersionAssumed) return { supported: true, apiVersion }
    return { supported: false, reason: 'no-art-answer' }
  } catch {
    return { supported: false, reason: 'no-answer' }
  } finally {
    clearTimeout(timer)
    connection.disconnectForGood()
  }
}
