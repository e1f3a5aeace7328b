import { createElement, useEffect, useRef, useState } from 'react'
import { Info } from 'lucide-react'
import toast from 'react-hot-toast'
import type { CollectionData } from '../../collections/store/saveCollection'
import { isMissingFromAccount } from '../../collections/missingFromAccount'
import { canUseCollections, filterPickableCollections } from '../../collections/pickableCollections'
import { useUserCollections } from '../../collections/useUserCollections'
import type { UserCollection } from '../../collections/userCollection'
import { useGo } from '../../window/navigation'
import { useStoreActions, useStoreState } from '../../appStore'
import { fixableReasonOr } from '../../window/toUserMessage'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'
import { connectAndAwaitOrientation } from '../sending/connectAndAwaitOrientation'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import type { ImageStagingProps } from './ImageStaging'
import { importSettings } from './importSettings'
import type { StagedFile } from './stagedFiles'
import type { StagingChoice } from './stagingChoice'
import type { StagingTarget } from './useChosenOrSuggestedTv'

interface Wish {
  sendToTv: boolean
  /** True if the user wants to adjust the pictures by hand. */
  isManual: boolean
}

/**
 * The logic of the dialog for one picture (`SinglePictureDialog`) and of the import screen: the collections to choose
 * from, the TV, and what the buttons do. `photos` are the usable photos of an import, or null in `SinglePictureDialog`.
 */
export function useSaveAndSendChoice(
  {
    tv: given,
    onlySaves = false,
    preferredCollectionId,
    tempOnlyTvSend = false,
    onSelectManual,
    onSelectAuto,
    onClose,
  }: ImageStagingProps,
  target: StagingTarget,
  photos: StagedFile[] | null,
  {
    areShaped = true,
    isChanging = false,
  }: {
    /** True once the photos are framed for the orientation of the TV. */
    areShaped?: boolean
    /** True while the user adjusts a photo, or while photos are being added. */
    isChanging?: boolean
  } = {},
) {
  const go = useGo()
  const canCollect = useStoreState(canUseCollections)
  const hasTvs = useStoreState((state) => state.tvManagement.selectedTVs.length > 0)
  const { saveCollection } = useStoreActions((actions) => actions.userCollections)
  const { collections, isLoading, isReady: hasCollections } = useUserCollections()
  const [isConnecting, setConnecting] = useState(false)
  const [chosenId, setChosenId] = useState('')
  /**
   * What the user has chosen to do with the pictures. Only set while the user has to create a collection first,
   * otherwise null.
   */
  const [waiting, setWaiting] = useState<Wish | null>(null)

  const offered = filterPickableCollections(collections).filter(takesFiles)
  const find = (id: string | null | undefined) => offered.find((collection) => collection.id === id)
  const collection =
    find(chosenId) ??
    find(preferredCollectionId) ??
    (photos && find(importSettings.lastCollectionId())) ??
    offered[0] ??
    null

  // The latest state of the screen, because the user can change it while the TV connects. Null once the screen is
  // closed.
  const latest = useRef<{
    isShapedForTv: boolean
    isChanging: boolean
    submitChoice(choice: StagingChoice, isManual: boolean): void
  } | null>(null)
  useEffect(() => {
    latest.current = {
      isShapedForTv: areShaped && Boolean(target.tv?.orientation),
      isChanging,
      submitChoice(choice, isManual) {
        const decided = photos ? { ...choice, files: photos } : choice
        if (isManual) onSelectManual(decided)
        else onSelectAuto(decided)
      },
    }
    return () => {
      latest.current = null
    }
  })

  const send = async (choice: Omit<StagingChoice, 'tv'>, isManual: boolean) => {
    const { tv, state } = target
    if (!tv) return
    if (isManual || (state === 'connected' && tv.orientation)) {
      return latest.current?.submitChoice({ ...choice, tv }, isManual)
    }
    setConnecting(true)
    try {
      await withPageKeptOpen(async () => {
        const reached = await connectAndAwaitOrientation(tv, {
          isReadyToSend: () => latest.current?.isShapedForTv ?? true,
        })
        // Waits until the user has finished adjusting or adding photos. Otherwise, a photo would be sent without its
        // adjustment, or left out.
        while (latest.current?.isChanging) await new Promise((resolve) => setTimeout(resolve, 50))
        // `withPageKeptOpen` prevents the page from being closed until `submitChoice` has begun to send the pictures.
        latest.current?.submitChoice({ ...choice, tv: reached }, isManual)
      })
    } catch (error) {
      toast.error(sendFailureMessage(error, tv, 'connect'))
    }
    setConnecting(false)
  }

  const chooseWith = ({ sendToTv, isManual }: Wish, chosen: UserCollection) => {
    if (chosen.conversionStatus === 'converting') {
      return void toast.error('This collection is still converting. Try again in a moment.')
    }
    const { id, name, type } = chosen
    if (photos) importSettings.keepCollectionId(id)
    const choice = { collection: { id, name, type: type || 'remote' } }
    if (sendToTv) void send(choice, isManual)
    else latest.current?.submitChoice({ ...choice, tv: null }, isManual)
  }

  const choose = (wish: Wish) => {
    const { sendToTv, isManual } = wish
    if (sendToTv && tempOnlyTvSend) return void send({ collection: null }, isManual)
    if (!canCollect) return signIn()
    if (!hasCollections) {
      return void toast('Loading your collections...', { icon: createElement(Info) })
    }
    if (collection) return chooseWith(wish, collection)
    if (sendToTv) void send({ collection: null }, isManual)
    else setWaiting(wish)
  }

  const signIn = () => {
    onClose()
    go('/auth', { state: { returnTo: -1 } })
  }

  const createCollection = async (data: CollectionData) => {
    try {
      const saved = { ...data, ...(await saveCollection(data)) }
      setChosenId(saved.id)
      setWaiting(null)
      if (waiting) chooseWith(waiting, saved)
    } catch (error) {
      toast.error(fixableReasonOr(error, 'Failed to create collection'))
    }
  }

  return {
    target,
    hasTvs,
    isConnecting,
    canCollect,
    canSave: canCollect && !given,
    canSend: canCollect && !onlySaves && target.tv !== null,
    isLoading: isLoading && !hasCollections,
    /** True once the collections are loaded, or once loading them has failed. Pictures can't be saved earlier. */
    hasCollections,
    offered,
    collection,
    chooseCollection: setChosenId,
    choose,
    signIn,
    form: { isOpen: waiting !== null, onSave: createCollection, onClose: () => setWaiting(null) },
  }
}

export type Staging = ReturnType<typeof useSaveAndSendChoice>

/**
 * Whether photos can be added to the collection. False for published collections, which contain only catalogue art, and
 * for collections that are missing from the account.
 */
const takesFiles = (collection: UserCollection) => !collection.isPublic && !isMissingFromAccount(collection)
