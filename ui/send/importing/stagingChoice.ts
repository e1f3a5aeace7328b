import type { CollectionType } from '../../../shared/bridge/library'
import type { WindowTv } from '../../window/savedTvs'
import type { StagedFile } from './stagedFiles'

export interface CollectionReference {
  id: string
  name: string
  type: CollectionType
}

/**
 * Where the user wants to save and send the pictures. `ImageStaging` only returns this choice. The component that
 * contains `ImageStaging` then saves and sends the pictures.
 */
export interface StagingChoice {
  /** The TV that the pictures are rendered for and sent to. Null if they are only saved. */
  tv: WindowTv | null
  /** Whether the finished pictures are added to `collection`. */
  addToCollection: boolean
  collection: CollectionReference | null
  /** True if the pictures are sent without being saved on this computer. */
  tempOnlyTvSend?: true
  /** The photos of an import, with their adjustments. Missing for a catalogue picture. */
  files?: StagedFile[]
}
