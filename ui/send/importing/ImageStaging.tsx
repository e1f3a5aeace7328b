import type { WindowTv } from '../../window/savedTvs'
import type { Destination } from '../sending/delivery'
import { SaveOrSendPictureDialog } from './SaveOrSendPictureDialog'
import { ImportScreen } from './ImportScreen'
import type { StagedFile } from './stagedFiles'

export interface ImageStagingProps {
  isOpen: boolean
  /** The photos that are imported from this computer. Left out for a single catalogue picture. */
  files?: readonly StagedFile[]
  onRemoveFile?(index: number): void
  /** A TV that was already chosen, so that the user can't choose another TV here. */
  tv?: WindowTv | null
  /** True if the pictures are only saved, so that no TV can be chosen. */
  onlySaves?: boolean
  preferredCollectionId?: string
  /** True if the picture is sent without being saved on this computer. */
  tempOnlyTvSend?: boolean
  /**
   * Called with the user's choice, and with the photos of an import. The caller closes this dialog, then saves and
   * sends the pictures.
   */
  onSelectAuto(destination: Destination, photos: StagedFile[]): void
  /** Called instead if the user wants to adjust the single picture by hand first. */
  onSelectManual?(destination: Destination): void
  onClose(): void
  /** Called instead of `onClose` if the user leaves the dialog to sign in. */
  onSignIn?(): void
  /**
   * Starts a collage of the photos for the chosen TV. If this callback is missing, the dialog doesn't offer a collage.
   */
  onSelectCollage?(files: StagedFile[], tv: WindowTv | null): void
}

/**
 * Asks where pictures are saved and sent. For photos from this computer, it also asks how they are framed. If `isOpen` is
 * false, it shows nothing, but keeps the user's adjustments of the photos.
 */
export function ImageStaging({ isOpen, files = [], ...rest }: ImageStagingProps) {
  if (files.length > 0) return <ImportScreen {...rest} isOpen={isOpen} files={files} />
  return isOpen ? <SaveOrSendPictureDialog {...rest} isOpen /> : null
}
