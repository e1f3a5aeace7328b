import { useEffect, useState } from 'react'
import type { UpdaterState } from '../../shared/bridge/updates'
import { messageOf } from '../../shared/messageOf'
import { hostBridge } from '../bridge'
import { checkForUpdates } from './checkForUpdates'

const initialState = (): UpdaterState => ({
  status: hostBridge.isStoreBuild ? 'unsupported' : 'idle',
  info: null,
  progress: 0,
  error: null,
  checkedAt: null,
  resolution: null,
})

/** Requests to the host's updater. They also change the state that `useUpdater` returns. */
const requests = {
  checkForUpdates,
  downloadUpdate: () => hostBridge.updater.download(),
  installUpdate: () => hostBridge.updater.install(),
  moveToApplications: () => hostBridge.updater.moveToApplications(),
}

/** The state of the host's updater, and the requests to it. In store builds, the state is "unsupported". */
export function useUpdater(): UpdaterState & typeof requests {
  const [state, setState] = useState(initialState)

  useEffect(() => {
    if (hostBridge.isStoreBuild) return
    let isCurrent = true
    hostBridge.updater.getStatus().then(
      (status) => isCurrent && setState(status),
      (error: unknown) =>
        isCurrent &&
        setState((state) => ({
          ...state,
          status: 'error',
          error: messageOf(error),
          resolution: null,
        })),
    )
    const stop = hostBridge.updater.onStatusChange(setState)
    return () => {
      isCurrent = false
      stop()
    }
  }, [])

  return { ...state, ...requests }
}
