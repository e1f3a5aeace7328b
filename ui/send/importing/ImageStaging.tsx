import type { WindowTv } from '../../window/savedTvs'
import { Chooser } from './Chooser'
import { ImportScreen } from './ImportScreen'
import type { StagedFile } from './stagedFiles'
import type { StagingChoice } from './stagingChoice'

export interface ImageStagingProps {
  isOpen: boolean
  /** The photos of an import. Without any, one catalogue picture is being decided about. */
  files?: readonly StagedFile[]
  onRemoveFile?(index: number): void
  /** Was chosen for the picture already, which can only be sent there. */
  tv?: WindowTv | null
  /** No TV is offered. */
  onlySaves?: boolean
  preferredCollectionId?: string
  /** A send keeps nothing on this computer. */
  tempOnlyTvSend?: boolean
  /** The user wants to adjust by hand. The caller closes the staging, here and below. */
  onSelectManual(choice: StagingChoice): void
  onSelectAuto(choice: StagingChoice): void
  onClose(): void
  /** Offers a collage of the photos that can be used. */
  onSelectCollage?(files: StagedFile[]): void
}

/** The step between picking pictures and preparing them: where they go, and for photos, how they look. */
export function ImageStaging({ isOpen, files = [], ...rest }: ImageStagingProps) {
  if (!isOpen) return null
  return files.length > 0 ? <ImportScreen {...rest} isOpen files={files} /> : <Chooser {...rest} isOpen />
}
