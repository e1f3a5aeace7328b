import { createContext } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { Wall } from '../../../shared/bridge/settings'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { groupTvs } from '../../tv/tvGroups'
import type { WindowTv } from '../../window/savedTvs'
import type { Presences } from './presence'

export interface SendToOptions {
  /** Sends the artworks to the TV that the user has chosen for them. */
  onSendToTv(images: Artwork[], tv: WindowTv): unknown
}

export interface SendToRequest extends SendToOptions {
  images: Artwork[]
  presences: Promise<Presences>
}

export type OpenSendTo = (images: readonly (Artwork | null | undefined)[], options: SendToOptions) => void

export const SendToContext = createContext<OpenSendTo>(() => {})

/** The saved TVs, and the walls on which one of them hangs. */
export function sendToPlaces(tvs: readonly WindowTv[], walls: readonly Wall[], primaryIp: string | null) {
  const groups = groupTvs(tvs, walls, primaryIp)
  return { ...groups, walls: groups.walls.filter(({ tvs }) => tvs.length > 0) }
}

/** A collage is sent whole: it can't be spread over a wall. */
export const canHangOnWall = (images: readonly Artwork[]): boolean =>
  images.length !== 1 || !isCollageRecipe(images[0]!.recipe)
