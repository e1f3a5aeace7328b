import type { ArtItemSettings } from '../../../../shared/bridge/tv'

/** The matte and photo filter of a piece, as far as they are known. */
export type TvPieceSettings = Pick<ArtItemSettings, 'contentId'> & Partial<ArtItemSettings>

export type SettingsByContentId = ReadonlyMap<string, TvPieceSettings>

/** Returns a copy of the settings in which these pieces have the given matte. Adds pieces that are missing in it. */
export function withMatteForIds(
  settings: SettingsByContentId,
  contentIds: readonly string[],
  matteId = 'none',
): Map<string, TvPieceSettings> {
  const changed = contentIds.map((contentId) => ({ ...settings.get(contentId), contentId, matteId }))
  return new Map([...settings, ...changed.map((entry) => [entry.contentId, entry] as const)])
}
