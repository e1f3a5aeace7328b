import { createElement, useState } from 'react'
import { Info } from 'lucide-react'
import toast from 'react-hot-toast'
import type { CollectionData } from '../../collections/store/saveCollection'
import { isMissingFromAccount } from '../../collections/records/missingFromAccount'
import { canUseCollections, filterPickableCollections } from '../../collections/pickableCollections'
import { useUserCollections } from '../../collections/useUserCollections'
import type { UserCollection } from '../../collections/userCollection'
import { useGo } from '../../window/history/navigation'
import { useStoreActions, useStoreState } from '../../appStore'
import type { WindowTv } from '../../window/savedTvs'
import { toUserMessage } from '../../window/toUserMessage'
import type { Destination } from '../sending/delivery'
import { importSettings } from './importSettings'
import type { StagedFile } from './stagedFiles'
import type { StagingTarget } from './useChosenOrSuggestedTv'
import { useConnectTvThenSubmit } from './useConnectTvThenSubmit'

/** What the import screen and the dialog for one picture have in common. */
export interface SaveAndSendProps {
  isOpen: boolean
  preferredCollectionId?: string
  /**
   * Called with the user's choice, and with the photos of an import. The caller closes the dialog, then saves and sends
   * the pictures.
   */
  onSelectAuto(destination: Destination, photos: StagedFile[]): void
  onClose(): void
  /** Called instead of `onClose` if the user leaves the dialog to sign in. */
  onSignIn?(): void
}

export interface SaveOrSendPictureProps extends SaveAndSendProps {
  /** A TV that was already chosen, so that the user can't choose another TV here. */
  tv?: WindowTv | null
  /** True if the picture is only saved, so that no TV can be chosen. */
  onlySaves?: boolean
  /** True if the picture is sent without being saved on this computer. */
  tempOnlyTvSend?: boolean
  /** Called instead of `onSelectAuto` if the user wants to adjust the picture by hand first. */
  onSelectManual?(destination: Destination): void
}

interface Wish {
  sendToTv: boolean
  /** True if the user wants to adjust the pictures by hand. */
  isManual: boolean
}

/**
 * The logic of the dialog for one picture (`SaveOrSendPictureDialog`) and of the import screen: the collections to
 * choose from, the TV, and what the buttons do. `photos` are the usable photos of an import, or null in
 * `SaveOrSendPictureDialog`.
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
    onSignIn = onClose,
  }: SaveOrSendPictureProps,
  target: StagingTarget,
  photos: StagedFile[] | null,
  /** True while the user adjusts a photo or is asked whether to discard the import, or while photos are being added. */
  mustWait = false,
) {
  const go = useGo()
  const canCollect = useStoreState(canUseCollections)
  const hasTvs = useStoreState((state) => state.tvManagement.selectedTVs.length > 0)
  const { saveCollection } = useStoreActions((actions) => actions.userCollections)
  const { collections, isLoading, isReady } = useUserCollections()
  const { submitOnceReady, isConnecting, isBusy } = useConnectTvThenSubmit(
    (destination) => onSelectAuto(destination, photos ?? []),
    mustWait,
  )
  const [chosenId, setChosenId] = useState('')
  /**
   * What will be done with the pictures once the user has created a collection. Null if no collection has to be
   * created.
   */
  const [waiting, setWaiting] = useState<Wish | null>(null)

  const pickable = filterPickableCollections(collections)
  const offered = pickable.filter(takesFiles)
  const find = (id: string | null | undefined) => offered.find((collection) => collection.id === id)
  const wanted =
    find(chosenId) ?? find(preferredCollectionId) ?? (photos && find(importSettings.lastCollectionId()))
  const collection = wanted ?? offered[0] ?? null
  // A slow account can take a minute to load all collections. An import needn't wait for it if the wanted collection is
  // in the library. Catalogue pictures must wait, because only the account knows whether the collection has them already.
  const areCollectionsReady = isReady || Boolean(photos && wanted)

  const submitOrAdjust = (collection: Destination['collection'], { sendToTv, isManual }: Wish) => {
    const tv = sendToTv ? target.tv : null
    if (sendToTv && !tv) return
    if (isManual) return onSelectManual?.({ tv, collection })
    // Sending to a suggested TV chooses it, so the next import suggests it, too.
    if (tv) target.choose(tv)
    void submitOnceReady({ tv, collection })
  }

  const submitWithCollection = (wish: Wish, chosen: UserCollection) => {
    if (chosen.conversionStatus === 'converting') {
      return void toast.error('This collection is still converting. Try again in a moment.')
    }
    const { id, name } = chosen
    if (photos) importSettings.saveCollectionId(id)
    submitOrAdjust({ id, name }, wish)
  }

  const choose = (wish: Wish) => {
    const { sendToTv } = wish
    if (sendToTv && tempOnlyTvSend) return submitOrAdjust(null, wish)
    if (!canCollect) return signIn()
    if (!areCollectionsReady) {
      return void toast('Loading your collections...', { icon: createElement(Info) })
    }
    if (collection) return submitWithCollection(wish, collection)
    if (sendToTv) submitOrAdjust(null, wish)
    else setWaiting(wish)
  }

  const signIn = () => {
    onSignIn()
    go('/auth', { state: { returnTo: -1 } })
  }

  const createCollection = async (data: CollectionData) => {
    try {
      const saved = { ...data, ...(await saveCollection(data)) }
      setChosenId(saved.id)
      setWaiting(null)
      if (waiting) submitWithCollection(waiting, saved)
    } catch (error) {
      toast.error(toUserMessage(error, 'Failed to create collection'))
    }
  }

  return {
    target,
    hasTvs,
    isConnecting,
    /** True from the user's click until `onSelectAuto` is called, or until connecting the TV has failed. */
    isBusy,
    canCollect,
    canSave: canCollect && !given,
    canSend: canCollect && !onlySaves && target.tv !== null,
    isLoading: isLoading && !areCollectionsReady,
    /** Whether enough collections are loaded for the user to save pictures. */
    areCollectionsReady,
    offered,
    /** Whether the user has published collections. They aren't in `offered`. */
    hasPublished: pickable.some(({ isPublic }) => isPublic),
    collection,
    chooseCollection: setChosenId,
    /**
     * Called when the user clicks a button that saves, sends or adjusts the pictures. If there is no collection to save
     * the pictures in, first asks for a new one.
     */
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
