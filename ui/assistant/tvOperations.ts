import type { WindowTv } from '../window/savedTvs'
import { appStore } from '../appStore'
import type { Operations } from '../shell/hostRequests'
import { loadSavedTvs } from './loadedUserData'
import { tvKeyOf } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'

const primaryKey = () => appStore.getState().primaryTvKey.value

/**
 * Returns the TVs that the window shows under this name. If there are none, returns the TVs that had this name before
 * the user renamed them, or that have this IP address.
 */
function tvsCalled(wanted: string, tvs: WindowTv[]): WindowTv[] {
  const matching = (namesOf: (tv: WindowTv) => unknown[]) =>
    tvs.filter((tv) => namesOf(tv).some((one) => String(one).toLowerCase() === wanted))
  const shown = matching((tv) => [tvNameOf(tv)])
  return shown.length > 0 ? shown : matching(({ name, ip }) => [name, ip])
}

function primaryOrOnlyTv(tvs: WindowTv[]): WindowTv[] {
  const primary = tvs.filter((tv) => tvKeyOf(tv) === primaryKey())
  return primary.length > 0 ? primary.slice(0, 1) : tvs.length === 1 ? tvs : []
}

export const tvOperations: Operations = {
  async listTvs() {
    const tvs = await loadSavedTvs()
    return {
      tvs: tvs.map((tv) => ({
        name: tvNameOf(tv),
        model: tv.modelName || null,
        tvKey: tvKeyOf(tv),
        primary: tvKeyOf(tv) === primaryKey(),
      })),
    }
  },

  /**
   * Finds a TV by any of its names or by its IP address. Without a name, returns the primary TV. If no TV is primary,
   * returns the saved TV if there is only one.
   */
  async findTv({ name }) {
    const tvs = await loadSavedTvs()
    if (tvs.length === 0) throw new Error('No TVs are saved in Orvella yet. Add one under My TVs first.')
    const given = String(name ?? '')
    const wanted = given.trim().toLowerCase()
    const found = wanted ? tvsCalled(wanted, tvs) : primaryOrOnlyTv(tvs)
    if (found.length === 1) return found[0]
    if (found.length > 1) {
      const described = found.map(
        (tv) => `${tvNameOf(tv)} (${[tv.modelName, tv.ip].filter(Boolean).join(', ')})`,
      )
      throw new Error(
        `Several TVs are called "${given}": ${described.join(', ')}. Ask which one is meant, and pass its address as tv_name.`,
      )
    }
    const labels = tvs.map(tvNameOf).join(', ')
    throw new Error(
      wanted
        ? `No saved TV called "${given}". Saved TVs: ${labels}.`
        : `Several TVs are saved and none is primary. Pass tv_name: ${labels}.`,
    )
  },
}
