import { createElement, useEffect, useState } from 'react'
import { Info } from 'lucide-react'
import toast from 'react-hot-toast'
import type { CollectionData } from '../../collections/store/saveCollection'
import { isMissingFromAccount } from '../../collections/missingFromAccount'
import { canUseCollections, filterPickableCollections } from '../../collections/pickableCollections'
import { useUserCollections } from '../../collections/useUserCollections'
import type { UserCollection } from '../../collections/userCollection'
import { useStableCallbacks } from '../../parts/useStableCallbacks'
import { useGo } from '../../window/navigation'
import { useStoreActions, useStoreState } from '../../appStore'
import { fixableReasonOr } from '../../window/toUserMessage'
import { keepPageOpen } from '../../window/withPageKeptOpen'
import { connectAndAwaitOrientation } from '../sending/connectAndAwaitOrientation'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import type { ImageStagingProps } from './ImageStaging'
import { importSettings } from './importSettings'
import type { StagedFile } from './stagedFiles'
import type { CollectionReference, StagingChoice } from './stagingChoice'
import type { StagingTarget } from './useChosenOrSuggestedTv'

interface Wish {
  sendToTv: boolean
  /** True if the user wants to adjust the pictures by hand. */
  isManual: boolean
}

interface Ordered extends StagingChoice {
  isManual: boolean
  /** False until the TV has connected. */
  isTvReady: boolean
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
  /** What the user has chosen, until the pictures can be handed over. Otherwise null. */
  const [ordered, setOrdered] = useState<Ordered | null>(null)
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

  const order = async (collection: CollectionReference | null, { sendToTv, isManual }: Wish) => {
    const tv = sendToTv ? target.tv : null
    if (sendToTv && !tv) return
    const isTvReady = !tv || isManual || (target.state === 'connected' && Boolean(tv.orientation))
    setOrdered({ tv, collection, isManual, isTvReady })
    if (isTvReady) return
    try {
      setOrdered({ tv: await connectAndAwaitOrientation(tv), collection, isManual, isTvReady: true })
    } catch (error) {
      toast.error(sendFailureMessage(error, tv, 'connect'))
      setOrdered(null)
    }
  }
  const { submit } = useStableCallbacks({
    submit({ tv, collection, isManual }: Ordered) {
      const choice = { tv, collection, ...(photos && { files: photos }) }
      if (isManual) onSelectManual(choice)
      else onSelectAuto(choice)
    },
  })
  // The user can still adjust and add photos while the TV connects. So the photos are only submitted when the user has
  // finished, and when the photos are framed for the TV's orientation.
  const isReady = ordered !== null && ordered.isTvReady && (ordered.isManual || (areShaped && !isChanging))
  useEffect(() => {
    if (!isReady) return
    setOrdered(null)
    submit(ordered)
  }, [isReady, ordered, submit])
  const isConnecting = Boolean(ordered?.tv)
  useEffect(() => (isConnecting ? keepPageOpen() : undefined), [isConnecting])

  const chooseWith = (wish: Wish, chosen: UserCollection) => {
    if (chosen.conversionStatus === 'converting') {
      return void toast.error('This collection is still converting. Try again in a moment.')
    }
    const { id, name, type } = chosen
    if (photos) importSettings.keepCollectionId(id)
    void order({ id, name, type: type || 'remote' }, wish)
  }

  const choose = (wish: Wish) => {
    const { sendToTv } = wish
    if (sendToTv && tempOnlyTvSend) return void order(null, wish)
    if (!canCollect) return signIn()
    if (!hasCollections) {
      return void toast('Loading your collections...', { icon: createElement(Info) })
    }
    if (collection) return chooseWith(wish, collection)
    if (sendToTv) void order(null, wish)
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
