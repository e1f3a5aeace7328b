import type { TvAnswer, TvArtItem } from '../../../shared/bridge/tv'
import { DELETED_EVENTS, type ArtRequests } from '../connection/messages/artRequests'
import { requestIdOf, type NoAnswer } from '../connection/messages/tvMessage'

export interface Deletion {
  /** Null if the TV didn't confirm the request. In this case, `deleted` and `failed` come from the TV's art list. */
  answer: TvAnswer | null
  deleted: string[]
  failed: string[]
}

/**
 * Deletes pieces. TVs report each deletion with an event, also if another device has deleted the pieces. So only an
 * event with this request's id confirms the deletion. For TVs that never send the id, the list from `readList` shows
 * which pieces are deleted.
 */
export async function deletePiecesFromTv(
  requests: ArtRequests,
  contentIds: readonly string[],
  timeoutMs: number,
  readList: () => Promise<TvArtItem[]>,
): Promise<Deletion> {
  const id = requests.generateRequestId()
  const fields = { content_id_list: contentIds.map((contentId) => ({ content_id: contentId })) }
  const endsAt = Date.now() + timeoutMs
  let hasEnded = false

  const compareWithList = async (): Promise<Deletion> => {
    const listed = new Set((await readList()).map((item) => item.content_id))
    return {
      answer: null,
      deleted: contentIds.filter((contentId) => !listed.has(contentId)),
      failed: contentIds.filter((contentId) => listed.has(contentId)),
    }
  }
  const answerOrList = async (answering: Promise<TvAnswer | NoAnswer>): Promise<Deletion> => {
    const answer = await answering
    if (answer) return { answer, deleted: [...contentIds], failed: [] }
    console.warn('[Simple] The TV did not confirm a deletion; checking its art list')
    return compareWithList()
  }
  // For TVs that never send the request's id: reads the TV's list after each deletion event. Resolves only when all
  // pieces are deleted.
  const deletionOfAllIsListed = async (): Promise<Deletion> => {
    while (!hasEnded) {
      const answer = await requests.waitForAnswer(id, DELETED_EVENTS, endsAt - Date.now())
      if (!answer || requestIdOf(answer) === id || hasEnded) break
      const result = await compareWithList().catch(() => null)
      if (result?.failed.length === 0) return result
    }
    return new Promise(() => {})
  }

  const answering = requests.ask('delete_image_list', fields, [], timeoutMs, id)
  try {
    return await Promise.race([answerOrList(answering), deletionOfAllIsListed()])
  } finally {
    hasEnded = true
  }
}
