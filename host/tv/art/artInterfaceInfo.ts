import { createEmptyArtCapabilities, type ArtCapabilities } from './artCapabilities'

/**
 * What Orvella has found out about the requests that a TV accepts. It is forgotten when a new connection to the TV is
 * established.
 */
export interface ArtInterfaceInfo {
  apiVersion: string | null
  /** The running request for the version. Other callers wait for its answer instead of sending another request. */
  apiVersionRequest: Promise<string> | null
  /**
   * True if the TV was asked for its version but didn't tell it. `getApiVersionOrAssumed` then returns an assumed
   * version.
   */
  apiVersionAssumed: boolean
  capabilities: ArtCapabilities
}

export const createEmptyArtInterfaceInfo = (): ArtInterfaceInfo => ({
  apiVersion: null,
  apiVersionRequest: null,
  apiVersionAssumed: false,
  capabilities: createEmptyArtCapabilities(),
})
