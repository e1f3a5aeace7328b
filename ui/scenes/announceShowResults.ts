import toast from 'react-hot-toast'
import type { SceneItem, SceneShowResult } from '../../shared/bridge/scenesAndWalls'
import { tvNameOf } from '../../shared/tvName'
import { toUserMessage } from '../window/toUserMessage'
import type { TvsByKey } from './sceneItems'

interface ShownArt {
  /** The name of the scene or recent send. */
  name: string
  items: readonly (Pick<SceneItem, 'tvKey'> & Partial<Pick<SceneItem, 'tvName'>>)[]
}

/**
 * Tells the user whether the TVs show a scene or a recent send now. Shows no message if other art was chosen for all
 * TVs in the meantime. `screen` is the screen on which the user has clicked; the wall's texts are shorter.
 */
export function announceShowResults(
  { name, items }: ShownArt,
  all: readonly SceneShowResult[],
  tvs: TvsByKey,
  screen: 'scenes' | 'wall',
): void {
  const results = all.filter(({ skipped }) => !skipped)
  if (all.length > 0 && results.length === 0) return
  const failed = results.filter(({ success }) => !success)
  const [first] = failed
  if (!first) {
    toast.success(`Showing ${name}${screen === 'scenes' ? sentAgainText(results) : ''}`)
    return
  }
  const reason = tvs.has(first.tvKey) ? toUserMessage(first.error, 'no TV answered') : 'Removed from Orvella'
  if (failed.length === results.length) {
    toast.error(`Couldn't show ${name}: ${reason}`)
    return
  }
  const missing = failed
    // The scene remembers the names of TVs that were removed.
    .map(({ tvKey }) =>
      tvNameOf(tvs.get(tvKey) ?? { name: items.find((item) => item.tvKey === tvKey)?.tvName }),
    )
    .join(', ')
  toast.error(
    screen === 'scenes' ? `${name} is up, except on ${missing}: ${reason}` : `Couldn't show it on ${missing}`,
  )
}

function sentAgainText(results: readonly SceneShowResult[]): string {
  const count = results.filter(({ reuploaded, firstSend }) => reuploaded && !firstSend).length
  if (count === 0) return ''
  return `. ${count === 1 ? 'One TV' : `${count} TVs`} had deleted the art, so it was sent again.`
}
