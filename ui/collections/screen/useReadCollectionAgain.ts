import { useEffect, useState } from 'react'
import { useStoreActions } from '../../appStore'
import type { UserCollection } from '../userCollection'

/**
 * Reads a collection from the account again when the component appears. Components for empty collections call this,
 * because another device may have added pictures. They don't call the collection empty while `isReading` is true.
 */
export function useReadCollectionAgain({ id }: UserCollection): { isReading: boolean } {
  const refresh = useStoreActions((actions) => actions.userCollections.refreshCollectionsFromAccount)
  const [isReading, setReading] = useState(true)
  useEffect(() => void refresh([id]).then(() => setReading(false)), [id, refresh])
  return { isReading }
}
