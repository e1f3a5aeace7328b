import type { Orientation } from '../../../shared/bridge/pictures'
import type { PanelFile } from '../framing/framedPanelFiles'
import { deleteTempPictureOnceHidden } from './deleteTempPictureOnceHidden'
import type { PictureToDeliver } from './delivery'
import { makePanelFile } from './makePanelFile'

type OnStep = Parameters<typeof makePanelFile>[3]

/**
 * Makes the panel files of a batch, each while the picture before it is saved and sent. This makes batches of large
 * photos faster, because decoding one can take two seconds.
 */
export class PanelFilesOfBatch {
  private ahead: {
    picture: PictureToDeliver
    orientation: Orientation | null
    file: Promise<PanelFile>
  } | null = null

  /** Makes a picture's file, or returns the one that `makeNextAhead` has begun. The caller must delete the file. */
  make(picture: PictureToDeliver, orientation: Orientation | null, onStep: OnStep): Promise<PanelFile> {
    const { ahead } = this
    if (ahead?.picture !== picture || ahead.orientation !== orientation) {
      this.deleteUnused()
      return makeFile(picture, orientation, onStep)
    }
    this.ahead = null
    // The network may have been away for a moment while the previous picture was sent, so a failed file is made again.
    return ahead.file.catch(() => makeFile(picture, orientation, onStep))
  }

  /** Begins to make the next picture's file. Only one file can be made ahead. */
  makeNextAhead(picture: PictureToDeliver, orientation: Orientation | null): void {
    // A finished picture needs no work, and its file must stay if the batch is cancelled.
    if (picture.framing === 'finished') return
    const file = makeFile(picture, orientation, () => {})
    // `make` handles a failure when it is the picture's turn.
    file.catch(() => {})
    this.ahead = { picture, orientation, file }
  }

  /** Deletes the file that was made ahead, if the batch has ended before its picture's turn. */
  deleteUnused(): void {
    this.ahead?.file.then(
      ({ filePath }) => deleteTempPictureOnceHidden(filePath),
      () => {},
    )
    this.ahead = null
  }
}

const makeFile = (
  { image, framing = 'fitted' }: PictureToDeliver,
  orientation: Orientation | null,
  onStep: OnStep,
) => makePanelFile(image, framing, orientation, onStep)
