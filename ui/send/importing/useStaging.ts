import { createElement, useEffect, useRef, useState } from 'react'
import { Info } from 'lucide-react'
import toast from 'react-hot-toast'
import type { CollectionData } from '../../collections/store/saveCollection'
import { isMissingFromAccount } from '../../collections/missingFromAccount'
import { canUseCollections, filterPickableCollections } from '../../collections/pickableCollections'
import { useCollections } from '../../collections/useCollections'
import type { UserCollection } from '../../collections/userCollection'
import { useGo } from '../../window/place'
import { useStoreActions, useStoreState } from '../../window/store/appStore'
import { fixableReason } from '../../window/toUserMessage'
import { withWorkUnderWay } from '../../window/workUnderWay'
import { reachedTv } from '../sending/reachedTv'
import { sendFailureMessage } from '../sending/sendFailureMessage'
import type { ImageStagingProps } from './ImageStaging'
import { importSettings } from './importSettings'
import type { StagedFile } from './stagedFiles'
import type { StagingChoice } from './stagingChoice'
import type { StagingTarget } from './useStagingTarget'

interface Wish {
  sendToTv: boolean
  /** The user goes on by hand. */
  isManual: boolean
}

/**
 * What both faces of the staging share: the collections on offer, the TV, and the way from a button to a choice.
 * `photos` are those of an import that can be used.
 */
export function useStaging(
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
  /** The photos have the looks for how this TV hangs. */
  areShaped = true,
) {
  const go = useGo()
  const canCollect = useStoreState(canUseCollections)
  const hasTvs = useStoreState((state) => state.tvManagement.selectedTVs.length > 0)
  const { saveCollection } = useStoreActions((actions) => actions.userCollections)
  const { collections, isLoading, isReady: hasCollections } = useCollections()
  const [isConnecting, setConnecting] = useState(false)
  const [chosenId, setChosenId] = useState('')
  /** Waits for a collection to be made. */
  const [waiting, setWaiting] = useState<Wish | null>(null)

  const offered = filterPickableCollections(collections).filter(takesFiles)
  const find = (id: string | null | undefined) => offered.find((collection) => collection.id === id)
  const collection =
    find(chosenId) ??
    find(preferredCollectionId) ??
    (photos && find(importSettings.lastCollectionId())) ??
    offered[0] ??
    null

  // Connecting may take long: what is handed on is what the screen shows by then, if it is still there.
  const latest = useRef<{
    isShapedForTv: boolean
    handOn(choice: StagingChoice, isManual: boolean): void
  } | null>(null)
  useEffect(() => {
    latest.current = {
      isShapedForTv: areShaped && Boolean(target.tv?.orientation),
      handOn(choice, isManual) {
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
      return latest.current?.handOn({ ...choice, tv }, isManual)
    }
    setConnecting(true)
    try {
      await withWorkUnderWay(async () => {
        const reached = await reachedTv(tv, { isPrepared: () => latest.current?.isShapedForTv ?? true })
        // Inside, so that the page stays until the pictures are on their way.
        latest.current?.handOn({ ...choice, tv: reached }, isManual)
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
    const choice = { addToCollection: true, collection: { id, name, type: type || 'remote' } }
    if (sendToTv) void send(choice, isManual)
    else latest.current?.handOn({ ...choice, tv: null }, isManual)
  }

  const choose = (wish: Wish) => {
    const { sendToTv, isManual } = wish
    if (sendToTv && tempOnlyTvSend) {
      const choice = { addToCollection: false, collection: null, tempOnlyTvSend } as const
      return void send(choice, isManual)
    }
    if (!canCollect) return signIn()
    if (!hasCollections) {
      return void toast('Loading your collections...', { icon: createElement(Info) })
    }
    if (collection) return chooseWith(wish, collection)
    if (sendToTv) void send({ addToCollection: false, collection: null }, isManual)
    else setWaiting(wish)
  }

  const signIn = () => {
    onClose()
    go('/auth')
  }

  const createCollection = async (data: CollectionData) => {
    try {
      const saved = { ...data, ...(await saveCollection(data)) }
      setChosenId(saved.id)
      setWaiting(null)
      if (waiting) chooseWith(waiting, saved)
    } catch (error) {
      toast.error(fixableReason(error, 'Failed to create collection'))
    }
  }

  return {
    target,
    hasTvs,
    isConnecting,
    canCollect,
    canSave: canCollect && !given,
    canSend: canCollect && !onlySaves && target.tv !== null,
    isLoading,
    /** Without them nothing can be saved. */
    hasCollections,
    offered,
    collection,
    chooseCollection: setChosenId,
    choose,
    signIn,
    form: { isOpen: waiting !== null, onSave: createCollection, onClose: () => setWaiting(null) },
  }
}

export type Staging = ReturnType<typeof useStaging>

/** The account's shared collections take catalogue art only, and nothing can be added to a deleted one. */
const takesFiles = (collection: UserCollection) => !collection.isPublic && !isMissingFromAccount(collection)
