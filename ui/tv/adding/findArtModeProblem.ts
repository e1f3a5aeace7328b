import type { DiscoveredTv } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'

/** Asks a TV whether it has Art Mode. Returns null if it has, and otherwise a message for the user. */
export async function findArtModeProblem(tv: DiscoveredTv): Promise<string | null> {
  const name = tv.name || 'This TV'
  try {
    const answer = await hostBridge.tvDiscovery.checkArtMode(tv)
    if (answer.supported) return null
    return answer.reason === 'no-answer'
      ? `${name} didn't answer. If it asked, choose Allow on the TV, then try again.`
      : `${name} doesn't have Art Mode, so Orvella can't send art to it. If it does, turn Art Mode on and try again.`
  } catch {
    return "Couldn't check this TV for Art Mode. Try again."
  }
}
