import { useEffect, useRef } from 'react'
import { useStoreState } from '../../appStore'
import { hostBridge } from '../../bridge'

/** Tells the host when the pictures of a collection change during its sync, so that removed pictures aren't sent. */
export function useSendChangesToRunningSync(): void {
  const id = useStoreState(({ collectionSync: { active } }) =>
    active?.state === 'syncing' ? active.collectionId : null,
  )
  const collection = useStoreState(({ userCollections }) =>
    id ? userCollections.collections.find((one) => one.id === id) : undefined,
  )
  const rows = collection?.imagesLoadFailed ? undefined : collection?.remoteImages
  const known = useRef({ id, rows })
  useEffect(() => {
    const { current: before } = known
    known.current = { id, rows }
    if (id && rows && before.id === id && before.rows && before.rows !== rows) {
      hostBridge.collections
        .picturesChanged(id, rows)
        .catch((error: unknown) => console.warn('[CollectionSync]', error))
    }
  }, [id, rows])
}
