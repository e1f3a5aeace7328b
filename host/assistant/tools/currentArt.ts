import type { LabelledTvArtItem, TvRecord } from '../../../shared/bridge/tv'
import { stringOrNull } from '../../../shared/jsonObject'
import type { Chat } from '../chat'
import type { ToolContext } from './toolContext'

/** Tells an AI app why the TV doesn't show the wanted artwork. */
export const OTHER_ART_CHOSEN =
  'Other art was chosen for this TV in the meantime, so it keeps showing that. Use show_tv_art if the person wants this artwork instead.'

/**
 * Returns the piece that the TV shows in Art Mode. Null if the TV isn't connected or doesn't answer. The chat remembers
 * the piece's version, because the assistant may show the piece again later.
 */
export async function readAndRememberCurrentArt(
  { invoke }: Pick<ToolContext, 'invoke'>,
  chat: Chat,
  tv: TvRecord,
) {
  const art = await invoke('tvArt.getCurrentArt', tv).catch(() => null)
  const contentId = stringOrNull(art?.content_id)
  if (contentId) chat.rememberPieceVersion(tv, contentId, stringOrNull(art?.image_date))
  return art && { content_id: contentId, ...titleAndArtistOf(art) }
}

export const titleAndArtistOf = (piece: Partial<LabelledTvArtItem>) => ({
  title: piece.display_title || piece.title || null,
  artist: piece.display_metadata?.artist_name || null,
})
