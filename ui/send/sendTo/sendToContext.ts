import { createContext, useContext } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { WindowTv } from '../../window/savedTvs'

export interface SendTarget {
  tv: WindowTv
  /** True if the TV has the pictures already, and the user has clicked "Send again". */
  isAgain: boolean
}

/**
 * Asks which TV gets the pictures. Doesn't ask if there is only one choice, or if the caller passes `tv`. If the TV has
 * the picture already, offers to show it instead. Other dialogs then suggest the chosen TV.
 *
 * Returns null if the caller has nothing to send: there is no saved TV, or the user has cancelled, has only shown the
 * picture, or has chosen a wall. The wall's screen then opens and sends the pictures.
 */
export type AskForTv = (
  images: readonly (Artwork | null | undefined)[],
  tv?: WindowTv | null,
) => Promise<SendTarget | null>

export const SendToContext = createContext<AskForTv>(() => Promise.resolve(null))

export const useAskForTvToSendTo = (): AskForTv => useContext(SendToContext)
