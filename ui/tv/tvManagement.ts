import { action, thunk, type Action, type Actions, type Thunk } from 'easy-peasy'
import toast from 'react-hot-toast'
import type { SavedTv, TvPreferencesPatch } from '../../shared/bridge/settings'
import { hostBridge } from '../bridge'
import { normalizeSavedTv, normalizeSavedTvList, type WindowTv } from '../window/savedTvs'
import { toUserMessage } from '../window/toUserMessage'
import type { StoreModel } from '../storeModel'
import { isSameTv, tvKeyOf } from '../../shared/tvKeys'

type Operation<Payload = void> = Thunk<TvManagement, Payload, undefined, StoreModel, Promise<void>>

export interface TvManagement {
  selectedTVs: WindowTv[]
  /**
   * False in a page that was loaded without the host's settings, until the first attempt to load the TVs has ended. An
   * empty list before that doesn't mean that there are no TVs.
   */
  isLoaded: boolean
  // These three actions change only the window's list. To save a change, use the operations below.
  setSelectedTVs: Action<TvManagement, WindowTv[]>
  addSelectedTV: Action<TvManagement, WindowTv>
  removeSelectedTV: Action<TvManagement, WindowTv>
  /** Reads the saved TVs from the host, and which one is the primary TV. */
  loadSelectedTVs: Operation
  /** Saves a new TV or a changed one. If this fails, the user sees a message, and the promise still resolves. */
  saveSelectedTV: Operation<WindowTv>
  /** Like `saveSelectedTV`, but removes a TV. If it is the primary TV, there is none afterwards. */
  removeSelectedTVFromStorage: Operation<WindowTv>
}

const withTvAddedOrReplaced = (tvs: WindowTv[], tv: WindowTv) => {
  const index = tvs.findIndex((other) => isSameTv(other, tv))
  return index < 0 ? [...tvs, tv] : tvs.with(index, tv)
}

/** Creates the part of the store that has the saved TVs. */
export function createTvManagementState(): TvManagement {
  const saved = window.hostValues?.savedSettings?.tv
  /** Counts the user's changes to the list. If it increases while a list is being loaded, that list is ignored. */
  let edits = 0

  const save = (selectedTVs: WindowTv[], seen: WindowTv[], others: TvPreferencesPatch = {}) =>
    hostBridge.settings.updateTvPreferences({ selectedTVs, ...others }, seen as SavedTv[])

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
    selectedTVs: normalizeSavedTvList(saved?.selectedTVs as WindowTv[] | undefined),
    isLoaded: saved !== undefined,

    setSelectedTVs: action((state, tvs) => {
      state.selectedTVs = normalizeSavedTvList(tvs)
      state.isLoaded = true
    }),
    addSelectedTV: action((state, tv) => {
      state.selectedTVs = withTvAddedOrReplaced(state.selectedTVs, normalizeSavedTv(tv))
    }),
    removeSelectedTV: action((state, tv) => {
      state.selectedTVs = state.selectedTVs.filter((other) => !isSameTv(other, tv))
    }),

    loadSelectedTVs: thunk(async (actions, _, { getState, getStoreState, getStoreActions }) => {
      const editsBefore = edits
      const before = getStoreState()
      try {
        const { tv } = await hostBridge.settings.get()
        // Keeps what the user has changed since the request, because it is newer than the host's answer.
        const now = getStoreState()
        const { primaryTvKey, autoReconnectEnabled } = getStoreActions()
        actions.setSelectedTVs(
          edits === editsBefore ? (tv.selectedTVs as WindowTv[]) : getState().selectedTVs,
        )
        if (now.primaryTvKey.value === before.primaryTvKey.value) primaryTvKey.set(tv.primaryTvKey)
        if (now.autoReconnectEnabled.value === before.autoReconnectEnabled.value)
          autoReconnectEnabled.set(tv.autoReconnectEnabled)
      } catch (error) {
        console.error('Failed to load persisted TV settings from main process:', error)
        actions.setSelectedTVs(getState().selectedTVs)
      }
    }),

    saveSelectedTV: thunk(async (actions, record, { getState }) => {
      const known = getState().selectedTVs.find((other) => isSameTv(other, record))
      // Reads the host's settings first, because they may have changed since the window last read them.
      await actions.loadSelectedTVs()
      const seen = getState().selectedTVs
      const now = seen.find((other) => isSameTv(other, record))
      const tv = normalizeSavedTv(known && now ? { ...now, ...changedFields(known, record) } : record)
      edits += 1
      actions.addSelectedTV(tv)
      try {
        await save(getState().selectedTVs, seen)
      } catch (error) {
        await reportAndRevert('Failed to persist selected TVs to main process:', error, actions)
      }
    }),

    removeSelectedTVFromStorage: thunk(async (actions, tv, { getState, getStoreState, getStoreActions }) => {
      // Reads the host's settings first, because they may have changed since the window last read them.
      await actions.loadSelectedTVs()
      const seen = getState().selectedTVs
      const isPrimary = getStoreState().primaryTvKey.value === tvKeyOf(tv)
      edits += 1
      actions.removeSelectedTV(normalizeSavedTv(tv))
      if (isPrimary) {
        getStoreActions().primaryTvKey.set(null)
        getStoreActions().autoReconnectEnabled.set(false)
      }
      try {
        const noPrimary = isPrimary ? { primaryTvKey: null, autoReconnectEnabled: false } : {}
        await save(getState().selectedTVs, seen, noPrimary)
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
