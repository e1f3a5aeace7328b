import { useEffect } from 'react'
import { isNotFullyLoaded } from '../collections/records/notFullyLoaded'
import { useStoreActions, useStoreState } from '../appStore'
import { refreshOnReturnUntilDone, repeatUntilDone } from './refreshOnReturnUntilDone'

/**
 * Reads the user's collections, TVs, walls and automations again when the user returns to the window, because another
 * device may have changed them. Also reads collections again whose pictures couldn't be read.
 */
export function useAccountRefreshOnReturn(): void {
  const userId = useStoreState(({ auth }) => (auth.hasResolvedSession ? auth.user?.id : undefined))
  const refreshCollections = useStoreActions(
    (actions) => actions.userCollections.refreshCollectionsFromAccount,
  )
  const { resyncHostSession, reloadUser } = useStoreActions((actions) => actions.auth)

  useEffect(() => {
    if (!userId) return
    return refreshOnReturnUntilDone(async () => {
      const [isDone] = await Promise.all([refreshCollections(), resyncHostSession(), reloadUser()])
      return isDone
    })
  }, [userId, refreshCollections, resyncHostSession, reloadUser])

  const unread = useStoreState(({ userCollections }) =>
    userCollections.hasLoaded
      ? userCollections.collections
          .filter(isNotFullyLoaded)
          .map(({ id }) => id)
          .join(' ')
      : '',
  )
  useEffect(() => {
    if (userId && unread) return repeatUntilDone(() => refreshCollections(unread.split(' ')), 'later')
  }, [userId, unread, refreshCollections])
}
