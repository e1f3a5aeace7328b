import { createContext } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { WindowTv } from '../../window/savedTvs'
import type { Presences } from './tvsWithArtwork'

export interface SendToOptions {
  onSendToTv(images: Artwork[], tv: WindowTv): unknown
}

export interface SendToRequest extends SendToOptions {
  images: Artwork[]
  presences: Promise<Presences>
}

export type OpenSendTo = (images: readonly (Artwork | null | undefined)[], options: SendToOptions) => void

export const SendToContext = createContext<OpenSendTo>(() => {})
