import { useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { hostBridge } from '../../bridge'
import { localFileUrl } from '../../parts/pictureAddress'
import { appStore } from '../../window/store/appStore'
import { fixableReason, toUserMessage } from '../../window/toUserMessage'
import { withWorkUnderWay } from '../../window/workUnderWay'
import { withConnectionInUse } from '../../tv/connectionInUse'
import type { CropAdjustModalProps, StagedArtwork } from '../framing/crop/CropAdjustModal'
import { pictureAreaOf } from '../framing/pictureRecipes'
import { tvNameOf } from '../../tv/sendTarget'
import { deleteUnwantedCopies } from '../sending/localCopies'
import { announceMissingOnTv } from '../sending/sendResults'
import { deleteCopies, type StagedFile } from './stagedFiles'
import type { CollectionReference, StagingChoice } from './stagingChoice'

/** The state of one import. Late results of an earlier import have another `Sequence`, so they can't change this one. */
interface Sequence {
  files: readonly StagedFile[]
  choice: StagingChoice
  isAutomatic: boolean
  /** How many photos couldn't be sent. */
  missingOnTv: number
  /** How many photos were sent but not saved. */
  onlySent: number
  saved: Artwork[]
  /** Called at the end of the import. Until then, closing the window only minimises it. */
  release(): void
}

interface Shown {
  sequence: Sequence
  index: number
  image: StagedArtwork
}

/** Opens the crop dialog for each photo of an import, then adds the saved photos to their collection. */
export function useCropSequence() {
  const running = useRef<Sequence | null>(null)
  const [shown, setShown] = useState<Shown | null>(null)

  const start = (choice: StagingChoice, isAutomatic: boolean) => {
    const { files = [], tv } = choice
    if (files.length === 0) return
    const counts = { missingOnTv: 0, onlySent: 0 }
    const sequence: Sequence = { files, choice, isAutomatic, ...counts, saved: [], release: () => {} }
    running.current = sequence
    const untilReleased = () => new Promise<void>((resolve) => (sequence.release = resolve))
    void (tv ? withConnectionInUse(untilReleased) : withWorkUnderWay(untilReleased))
    void open(sequence, 0)
  }

  const open = async (sequence: Sequence, index: number): Promise<void> => {
    const file = sequence.files[index]
    if (!file) return finish(sequence)
    const { path, name, thumbnail, preview, adjustment } = file
    try {
      const { width, height } = await hostBridge.image.getDimensions(path)
      // The user may have closed the dialog in the meantime.
      if (running.current !== sequence) return
      const urls = { regular: thumbnail, thumb: preview ?? thumbnail }
      const image = {
        id: `local-${Date.now()}`,
        isLocal: true,
        localPath: path,
        // The path can't provide the title: a dropped photo may be a temp copy with a generated name.
        title: name,
        width,
        height,
        urls,
        adjustment,
      }
      setShown({ sequence, index, image })
    } catch (error) {
      if (running.current !== sequence) return
      console.error('Failed to process image:', error)
      toast.error(toUserMessage(error, 'Failed to open image'))
      sequence.missingOnTv += 1
      await open(sequence, index + 1)
    }
  }

  /**
   * Called after the last photo and when the user closes the dialog. The photos saved so far are added to their
   * collection.
   */
  const finish = (sequence: Sequence) => {
    running.current = null
    setShown(null)
    sequence.release()
    deleteCopies(sequence.files)
    void withWorkUnderWay(() => collectAndAnnounce(sequence))
  }

  /** Continues with the next photo. Does nothing for a photo whose import has already ended. */
  const goOn = ({ sequence, index }: Shown, savedPath: string | null, made: Artwork | null) => {
    if (running.current !== sequence) return void deleteUnwantedCopies([savedPath])
    if (savedPath) {
      sequence.saved.push(savedArtwork(savedPath, sequence.files[index]!.name, made))
    }
    void open(sequence, index + 1)
  }

  const dialog: CropAdjustModalProps = {
    isOpen: shown !== null,
    image: shown?.image ?? null,
    autoCrop: shown?.sequence.isAutomatic,
    tv: shown?.sequence.choice.tv,
    saveToCollection: Boolean(shown?.sequence.choice.collection),
    currentIndex: shown?.index,
    totalCount: shown?.sequence.files.length,
    onComplete(savedPath, made) {
      if (!shown) return
      if (!savedPath) shown.sequence.onlySent += 1
      goOn(shown, savedPath, made)
    },
    onSkip: (savedPath, made) => shown && goOn(shown, savedPath, made),
    onNotSent: () => void (shown && (shown.sequence.missingOnTv += 1)),
    onClose: () => shown && finish(shown.sequence),
  }
  return { start, isRunning: () => running.current !== null, dialog }
}

const images = (count: number) => (count === 1 ? '1 image' : `${count} images`)
const savedText = (count: number) => `${images(count)} saved`

const savedArtwork = (path: string, title: string, made: Artwork | null): Artwork => {
  const url = localFileUrl(path)
  return {
    id: path,
    isLocal: true,
    localPath: path,
    title,
    // Shows whether the file contains a mat. Such a file is never cropped for another TV.
    processingMode: made?.processingMode,
    pictureArea: made && pictureAreaOf(made),
    source: 'local',
    urls: { thumb: url, regular: url, full: url },
  }
}

async function collectAndAnnounce({ files, choice, missingOnTv, onlySent, saved }: Sequence) {
  const { collection, tv } = choice
  const isCollected = collection && saved.length > 0 && (await addToCollection(collection, saved))
  if (!collection || isCollected) {
    const deleted = await deleteUnwantedCopies(saved.map(({ localPath }) => localPath))
    const [kept, sent] = [saved.length - deleted, onlySent + deleted]
    if (!isCollected && kept > 0) toast.success(savedText(kept))
    // A single photo needs no message, because the progress card has already shown its result.
    if (!isCollected && tv && sent > 0 && files.length > 1) {
      toast.success(`${images(sent)} sent to ${tvNameOf(tv)}`)
    }
  }
  if (tv) announceMissingOnTv(missingOnTv, files.length, tv)
}

/** Adds saved photos to a collection and shows a message. Returns false if that failed. */
async function addToCollection({ id, name }: CollectionReference, saved: Artwork[]): Promise<boolean> {
  const count = saved.length
  const isOne = count === 1
  const loading = toast.loading(isOne ? `Adding image to ${name}...` : `Adding ${count} images to ${name}...`)
  const { addImagesBulkThunk } = appStore.getActions().userCollections
  try {
    await addImagesBulkThunk({ collectionId: id, imagesArray: saved })
    toast.dismiss(loading)
    toast.success(isOne ? `Image saved to ${name}` : `${count} images saved to ${name}`)
    return true
  } catch (error) {
    console.error('Failed to add saved images to collection:', error)
    toast.dismiss(loading)
    toast.success(savedText(count))
    toast.error(fixableReason(error, `Saved images could not be added to ${name}`))
    return false
  }
}
