import { thunk } from 'easy-peasy'
import type { UserCollections } from './userCollections'
import { userCollectionsApi } from '../userCollectionsApi'

export const shareCollection: UserCollections['shareCollection'] = thunk(
  async (actions, id, { getState }) => {
    try {
      const collection = getState().collections.find((one) => one.id === id)
      if (collection?.shareDisabled || collection?.isLocalOnly)
        throw new Error('Local collections cannot be shared')
      return await userCollectionsApi.shareCollection(id)
    } catch (error) {
      console.error('Error sharing collection:', error)
      throw error
    }
  },
)

const millisecondsOf = (time: string | number | null | undefined) =>
  time == null ? undefined : new Date(time).getTime() || undefined

export const publishCollection: UserCollections['publishCollection'] = thunk(
  async (actions, id, { getStoreActions }) => {
    const answer = await userCollectionsApi.publishCollection(id)
    const { collection } = answer
    actions.setPublished({
      id,
      isPublic: true,
      publishedAt: millisecondsOf(collection?.published_at) ?? Date.now(),
      moderationStatus: collection?.moderation_status || 'ok',
      communityUrl: collection?.community_url || answer.community_url || null,
    })
    getStoreActions().community.invalidateLists()
    return answer
  },
)

export const unpublishCollection: UserCollections['unpublishCollection'] = thunk(
  async (actions, id, { getStoreActions }) => {
    const answer = await userCollectionsApi.unpublishCollection(id)
    actions.setPublished({
      id,
      isPublic: false,
      publishedAt: millisecondsOf(answer.collection?.published_at),
      moderationStatus: answer.collection?.moderation_status ?? undefined,
    })
    getStoreActions().community.removeItem(id)
    getStoreActions().community.invalidateLists()
    return answer
  },
)
