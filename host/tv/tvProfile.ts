import { createArtCapabilities, type ArtCapabilities } from './art/artCapabilities'

/** Which requests a TV accepts, as found out so far. Starts anew each time the TV authorizes a connection. */
export interface TvProfile {
  apiVersion: string | null
  /** The running request for the version, which further callers wait for. */
  apiVersionQuestion: Promise<string> | null
  /** True if `apiVersion` is a guess, because the TV didn't tell its version. */
  apiVersionAssumed: boolean
  capabilities: ArtCapabilities
}

export const newTvProfile = (): TvProfile => ({
  apiVersion: null,
  apiVersionQuestion: null,
  apiVersionAssumed: false,
  capabilities: createArtCapabilities(),
})
