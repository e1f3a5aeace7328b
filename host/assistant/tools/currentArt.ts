import type { TvRecord } from '../../../shared/bridge/tv'
import type { ToolContext } from './toolContext'

/** Returns the piece that the TV shows in Art Mode. Null if the TV isn't connected or doesn't answer. */
export async function currentArtOf({ invoke }: Pick<ToolContext, 'invoke'>, tv: TvRecord) {
  const art = await invoke('tvArt.getCurrentArt', tv).catch(() => null)
  const { display_title, title } = (art ?? {}) as { display_title?: string; title?: string }
  return art && { content_id: art.content_id ?? null, title: display_title || title || null }
}
