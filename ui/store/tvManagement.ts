import { action, thunk, type Action, type Actions, type Thunk } from 'easy-peasy'
import toast from 'react-hot-toast'
import type { SavedTv, TvPreferencesPatch } from '../../shared/bridge/settings'
import { hostBridge } from '../bridge'
import { jsonStorage } from '../window/jsonStorage'
import { normalizeSavedTv, normalizeSavedTvList, type WindowTv } from '../window/savedTvs'
import { toUserMessage } from '../window/toUserMessage'
import { withOrientationOverride } from '../tv/tvOrientation'
import type { StoreModel } from '../storeModel'
import { isSameTv, tvKeyOf, type TvKey } from '../../shared/tvKeys'

type Operation<Payload = void> = Thunk<TvManagement, Payload, undefined, StoreModel, Promise<void>>

export interface TvManagement {
  selectedTVs: WindowTv[]
  /**
   * False until the first attempt to load the TVs has ended. An empty list before that doesn't mean that there are no
   * TVs.
   */
  isLoaded: boolean
  setSelectedTVs: Action<TvManagement, WindowTv[]>
  addSelectedTV: Action<TvManagement, WindowTv>
  removeSelectedTV: Action<TvManagement, WindowTv>
  loadSelectedTVs: Operation
  /** Saves a new TV or a changed one. */
  saveSelectedTV: Operation<WindowTv>
  removeSelectedTVFromStorage: Operation<WindowTv>
}

/** True once the host has the orientations that the user had chosen in an earlier version. */
const CHOICES_MOVED = 'areTvOrientationsOnHost'

const storedTvs = () => normalizeSavedTvList(jsonStorage.get<WindowTv[]>('selectedTVs', []))

/** The TV settings in the page's local storage. */
const stored = () => ({
  selectedTVs: storedTvs(),
  primaryTvKey: jsonStorage.get<TvKey | null>('primaryTvKey', null),
  autoReconnectEnabled: jsonStorage.get('autoReconnectEnabled', false),
})

const withTv = (tvs: WindowTv[], tv: WindowTv) => {
  const index = tvs.findIndex((other) => isSameTv(other, tv))
  return index < 0 ? [...tvs, tv] : tvs.with(index, tv)
}

export function createTvManagementState(): TvManagement {
  // Nothing is saved until the host's settings have been read. Otherwise, outdated settings from the page's local
  // storage could replace them.
  let hasReadHost = false

  const persist = async (patch: TvPreferencesPatch, seen: WindowTv[]) => {
    if (!hostBridge) return
    if (!hasReadHost) throw new Error("Orvella couldn't read your saved TVs. Try again.")
    await hostBridge.settings.updateTvPreferences(patch, seen as SavedTv[])
  }

  /**
   * Tells the user that saving has failed, and shows the host's list again. Otherwise, the window would show a change
   * that is lost at the next start.
   */
  const reportAndRevert = async (problem: string, error: unknown, actions: Actions<TvManagement>) => {
    console.error(problem, error)
    toast.error(toUserMessage(error), { id: 'tvs-not-saved' })
    await actions.loadSelectedTVs()
  }

  return {
    selectedTVs: [],
    isLoaded: false,

    setSelectedTVs: action((state, tvs) => {
      state.selectedTVs = normalizeSavedTvList(tvs)
      state.isLoaded = true
    }),
    addSelectedTV: action((state, tv) => {
      state.selectedTVs = withTv(state.selectedTVs, normalizeSavedTv(tv))
    }),
    removeSelectedTV: action((state, tv) => {
      state.selectedTVs = state.selectedTVs.filter((other) => !isSameTv(other, tv))
    }),

    loadSelectedTVs: thunk(async (actions, _, { getStoreActions }) => {
      const before = stored()
      let host: TvPreferencesPatch = {}
      try {
        host = (await hostBridge?.settings.get())?.tv ?? {}
        hasReadHost = true
      } catch (error) {
        console.error('Failed to load persisted TV settings from main process:', error)
      }

      // Keeps what the user has changed since the request, because it is newer than the host's answer.
      const now = stored()
      const isUntouched = (key: keyof typeof now) => JSON.stringify(now[key]) === JSON.stringify(before[key])
      const onHost =
        Array.isArray(host.selectedTVs) && isUntouched('selectedTVs')
          ? normalizeSavedTvList(host.selectedTVs as WindowTv[])
          : null
      const areChoicesMoved = jsonStorage.get(CHOICES_MOVED, false)
      const tvs =
        (areChoicesMoved ? onHost : onHost?.map((tv) => withChoiceFromPage(tv, now.selectedTVs))) ??
        now.selectedTVs
      jsonStorage.set('selectedTVs', tvs)
      actions.setSelectedTVs(tvs)
      getStoreActions().primaryTvKey.set(
        (isUntouched('primaryTvKey') ? host.primaryTvKey : null) ?? now.primaryTvKey,
      )
      getStoreActions().autoReconnectEnabled.set(
        (isUntouched('autoReconnectEnabled') ? host.autoReconnectEnabled : null) ?? now.autoReconnectEnabled,
      )
      if (!onHost || areChoicesMoved) return
      try {
        if (tvs.some(({ orientationOverride }) => orientationOverride))
          await persist({ selectedTVs: tvs }, onHost)
        jsonStorage.set(CHOICES_MOVED, true)
      } catch (error) {
        console.error('Failed to move the orientations of TVs to the main process:', error)
      }
    }),

    saveSelectedTV: thunk(async (actions, record, { getState }) => {
      const known = getState().selectedTVs.find((other) => isSameTv(other, record))
      // Reads the host's settings first, because they may have changed since the window last read them.
      await actions.loadSelectedTVs()
      const seen = storedTvs()
      const now = seen.find((other) => isSameTv(other, record))
      const tv = normalizeSavedTv(known && now ? { ...now, ...changedFields(known, record) } : record)
      const tvs = withTv(seen, tv)
      jsonStorage.set('selectedTVs', tvs)
      actions.addSelectedTV(tv)
      try {
        await persist({ selectedTVs: tvs }, seen)
      } catch (error) {
        await reportAndRevert('Failed to persist selected TVs to main process:', error, actions)
      }
    }),

    removeSelectedTVFromStorage: thunk(async (actions, tv, { getStoreState, getStoreActions }) => {
      // Reads the host's settings first, because they may have changed since the window last read them.
      await actions.loadSelectedTVs()
      const seen = storedTvs()
      const tvs = seen.filter((other) => !isSameTv(other, normalizeSavedTv(tv)))
      jsonStorage.set('selectedTVs', tvs)
      actions.removeSelectedTV(normalizeSavedTv(tv))
      if (getStoreState().primaryTvKey.value === tvKeyOf(tv)) {
        getStoreActions().primaryTvKey.set(null)
        getStoreActions().autoReconnectEnabled.set(false)
      }
      const { primaryTvKey, autoReconnectEnabled } = getStoreState()
      try {
        const patch = {
          selectedTVs: tvs,
          primaryTvKey: primaryTvKey.value,
          autoReconnectEnabled: autoReconnectEnabled.value,
        }
        await persist(patch, seen)
      } catch (error) {
        await reportAndRevert('Failed to persist TV removal to main process:', error, actions)
      }
    }),
  }
}

/** The fields that the user has changed. The TV may have reported new values for the others in the meantime. */
const changedFields = (before: WindowTv, after: WindowTv): Partial<WindowTv> =>
  Object.fromEntries(
    Object.entries(after).filter(([name, value]) => before[name as keyof WindowTv] !== value),
  )

/** Earlier versions stored the orientation that the user has chosen for a TV only in the page's local storage. */
function withChoiceFromPage(tv: WindowTv, ownTvs: readonly WindowTv[]): WindowTv {
  const { orientationOverride } = ownTvs.find((other) => isSameTv(other, tv)) ?? {}
  return orientationOverride ? withOrientationOverride(tv, orientationOverride) : tv
}
