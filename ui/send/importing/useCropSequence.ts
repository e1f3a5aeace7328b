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
import { tvNameOf } from '../../tv/sendTarget'
import { deleteUnwantedCopies } from '../sending/localCopies'
import { announceMissingOnTv } from '../sending/sendResults'
import { deleteCopies, type StagedFile } from './stagedFiles'
import type { CollectionReference, StagingChoice } from './stagingChoice'

/** One import on its way through the crop dialog. What comes in meanwhile can't touch it. */
interface Sequence {
  files: readonly StagedFile[]
  choice: StagingChoice
  isAutomatic: boolean
  /** Meant for the TV, but not there. */
  missingOnTv: number
  /** On the TV, but not on this computer. */
  onlySent: number
  saved: Artwork[]
  /** Ends the work that keeps the page. */
  release(): void
}

interface Shown {
  sequence: Sequence
  index: number
  image: StagedArtwork
}

/** Walks the photos of an import one by one through the crop dialog, then puts them into their collection. */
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
      // The dialog may have been closed meanwhile.
      if (running.current !== sequence) return
      const urls = { regular: thumbnail, thumb: preview ?? thumbnail }
      const image = {
        id: `local-${Date.now()}`,
        isLocal: true,
        localPath: path,
        // A photo that was dropped lies in a copy, whose name says nothing.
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

  /** After the last photo, or when the dialog is closed: what has been saved until then reaches its collection. */
  const finish = (sequence: Sequence) => {
    running.current = null
    setShown(null)
    sequence.release()
    deleteCopies(sequence.files)
    void withWorkUnderWay(() => collectAndAnnounce(sequence))
  }

  /** A run that outlived its import changes nothing any more. */
  const goOn = ({ sequence, index }: Shown, savedPath: string | null, made: Artwork | null) => {
    if (running.current !== sequence) return void deleteUnwantedCopies([savedPath])
    if (savedPath) {
      sequence.saved.push(savedArtwork(savedPath, sequence.files[index]!.name, made?.processingMode))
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

const savedArtwork = (path: string, title: string, processingMode: Artwork['processingMode']): Artwork => {
  const url = localFileUrl(path)
  return {
    id: path,
    isLocal: true,
    localPath: path,
    title,
    // A file that holds a mat is never cropped for another TV.
    processingMode,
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
    // A single photo's way has been told on its card.
    if (!isCollected && tv && sent > 0 && files.length > 1) {
      toast.success(`${images(sent)} sent to ${tvNameOf(tv)}`)
    }
  }
  if (tv) announceMissingOnTv(missingOnTv, files.length, tv)
}

/** Answers whether the collection has them. */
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
