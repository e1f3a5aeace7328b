import { createArtCapabilities, type ArtCapabilities } from './art/artCapabilities'

/** What one TV has shown to understand. Made afresh each time a TV confirms a channel. */
export interface TvProfile {
  apiVersion: string | null
  /** Under way. */
  apiVersionQuestion: Promise<string> | null
  /** The version in use is a guess, since the TV told none. */
  apiVersionAssumed: boolean
  capabilities: ArtCapabilities
}

export const newTvProfile = (): TvProfile => ({
  apiVersion: null,
  apiVersionQuestion: null,
  apiVersionAssumed: false,
  capabilities: createArtCapabilities(),
})
