import { tvDisplayName, tvKeyOf } from '../window/savedTvs'
import { appStore } from '../window/store/appStore'
import type { Operations } from './assistantRequests'
import { savedTvs } from './whenReady'

const primaryIp = () => appStore.getState().primaryTvIp.value

export const tvOperations: Operations = {
  async listTvs() {
    const tvs = await savedTvs()
    return {
      tvs: tvs.map((tv) => ({
        name: tvDisplayName(tv),
        model: tv.modelName || null,
        tvKey: tvKeyOf(tv),
        primary: tv.ip === primaryIp(),
      })),
    }
  },

  /** By a name that the person uses; without one the TV that they mean anyway. */
  async findTv({ name }) {
    const tvs = await savedTvs()
    if (tvs.length === 0) throw new Error('No TVs are saved in Orvella yet. Add one under My TVs first.')
    const given = String(name ?? '')
    const wanted = given.trim().toLowerCase()
    const found = wanted
      ? tvs.find((tv) => [tv.customName, tv.name, tv.ip].some((one) => one?.toLowerCase() === wanted))
      : (tvs.find(({ ip }) => ip === primaryIp()) ?? (tvs.length === 1 ? tvs[0] : null))
    if (found) return found
    const labels = tvs.map(tvDisplayName).join(', ')
    throw new Error(
      wanted
        ? `No saved TV called "${given}". Saved TVs: ${labels}.`
        : `Several TVs are saved and none is primary. Pass tv_name: ${labels}.`,
    )
  },
}
