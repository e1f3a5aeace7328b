import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import { useNavigate } from 'react-router'
import type { Artwork } from '../../../../shared/artwork'
import type { Orientation } from '../../../../shared/bridge/pictures'
import { adaptCollageToOrientation } from '../../../../shared/collageLayouts'
import { tvNameOf } from '../../../../shared/tvName'
import { runTvArtChange } from '../../../tv/tvArtChangeUnderWay'
import { tvOrientationOr } from '../../../tv/tvOrientation'
import { useCanStepInHistory } from '../../../window/history/navigation'
import type { WindowTv } from '../../../window/savedTvs'
import { withPageKeptOpen } from '../../../window/withPageKeptOpen'
import { connectForSendOrShowError } from '../../sending/runSendOrShowError'
import { sendFailureMessage } from '../../../window/sendFailureMessage'
import { deleteTempPictureOnceHidden } from '../../sending/deleteTempPictureOnceHidden'
import { useDeliverAndHideCardOnLeave } from '../../sending/useDeliverAndHideCardOnLeave'
import { useAskForTvToSendTo, type SendTarget } from '../../sendTo/sendToContext'
import type { Collage } from '../state/collage'
import { createCollageArtwork, renderEditorCollage } from './renderCollage'
import { CollageReplacer } from './collageReplacer'
import type { SavedCollage } from '../state/initialCollageEditorState'
import type { useCollage } from '../state/useCollage'

export type CollageTask = 'send' | 'save' | 'update'

/**
 * The work of the editor's buttons: sends a collage to a TV, saves it in a collection, or replaces a saved collage. After
 * that, the editor closes.
 */
export function useSendOrSaveCollage(
  collage: Collage,
  orientation: Orientation,
  {
    saved,
    forgetUnfinished,
    rememberSavedVersion,
  }: Pick<ReturnType<typeof useCollage>, 'saved' | 'forgetUnfinished' | 'rememberSavedVersion'>,
) {
  const shown = adaptCollageToOrientation(collage, orientation)
  const askForTv = useAskForTvToSendTo()
  const deliver = useDeliverAndHideCardOnLeave()
  const { isOpen, leave } = useLeave()
  const latest = useRef(collage)
  useEffect(() => void (latest.current = collage))

  const { task, step, setStep, run } = useTask(shown.slots.some(Boolean))
  const collecting = useCollectionDialog(leave)

  const sendTo = ({ tv: chosen, isAgain }: SendTarget) =>
    run('send', chosen, () =>
      runTvArtChange(async () => {
        const onConnecting = () => setStep(`Connecting to ${tvNameOf(chosen)}...`)
        const tv = await connectForSendOrShowError(chosen, { onConnecting })
        if (!tv) return
        const tvOrientation = tvOrientationOr(tv, orientation)
        const { artwork } = await renderEditorCollage(
          // Renders the latest collage, because the user may have changed it since they clicked "Send".
          adaptCollageToOrientation(latest.current, tvOrientation),
          tvOrientation,
          setStep,
        )
        setStep('Sending to TV...')
        const pictures = [{ image: artwork, framing: 'finished' as const }]
        const result = await deliver({ pictures, tv, isSendOnly: true, isAgain })
        if (!result?.failure) leave()
      }),
    )
  /** Sends the collage to this TV. Without a TV, asks for one. */
  const send = async (tv: WindowTv | null) => {
    const target = await askForTv([createCollageArtwork(shown, orientation)], tv)
    if (target) await sendTo(target)
  }

  const save = () =>
    run('save', null, async () => {
      const { imagePath, artwork } = await renderEditorCollage(shown, orientation, setStep)
      if (isOpen()) collecting.open(artwork)
      else void deleteTempPictureOnceHidden(imagePath)
    })

  const [replacer] = useState(() =>
    saved?.collectionId ? new CollageReplacer(saved.collectionId, saved.image) : null,
  )
  const update = () =>
    run('update', null, async () => {
      const image = await replacer!.replaceAndFindNewEntry(shown, orientation, setStep)
      toast.success('Collage updated')
      if (image) {
        rememberSavedVersion({ ...saved!, image, recipe: image.recipe as SavedCollage['recipe'] })
        forgetUnfinished()
      }
      leave()
    })

  return {
    task,
    step,
    send,
    save,
    update: replacer && update,
    cancel() {
      forgetUnfinished()
      leave()
    },
    /** The props of the dialog that asks in which collection to save the collage. */
    collectionDialogProps: collecting.props,
  }
}

/**
 * Runs one task at a time, and shows an error message if it fails. `step` is what the task is doing now, such as
 * "Sending to TV...".
 */
function useTask(hasPhotos: boolean) {
  const [task, setTask] = useState<CollageTask | null>(null)
  const [step, setStep] = useState('')
  const running = useRef(false)
  const run = async (own: CollageTask, tv: WindowTv | null, work: () => Promise<void>) => {
    if (running.current) return
    if (!hasPhotos) return void toast.error('Add at least one image to the collage.')
    running.current = true
    setTask(own)
    try {
      await withPageKeptOpen(work)
    } catch (error) {
      console.error('Collage failed:', error)
      toast.error(sendFailureMessage(error, tv, 'send collage'))
    } finally {
      running.current = false
      setTask(null)
      setStep('')
    }
  }
  return { task, step, setStep, run }
}

/**
 * The dialog that asks in which collection to save a rendered collage. Calls `leave` once the collage is saved, unless
 * the user has closed the dialog before that: then the user may be editing again.
 */
function useCollectionDialog(leave: () => void) {
  /** The rendered collage while the dialog is open. Otherwise null. */
  const [rendered, setRendered] = useState<Artwork | null>(null)
  /**
   * Settles when the collage has been added to a collection, or when that has failed. The collage's temp file must not
   * be deleted earlier.
   */
  const adding = useRef<Promise<unknown>>(Promise.resolve())
  useEffect(() => {
    const path = rendered?.localPath
    return () => {
      if (path) void adding.current.finally(() => deleteTempPictureOnceHidden(path))
    }
  }, [rendered])

  return {
    open: setRendered,
    props: {
      isOpen: rendered !== null,
      imageData: rendered,
      onAdding: (done: Promise<unknown>) => void (adding.current = done),
      onClose: () => setRendered(null),
      onSuccess({ wasOpen }: { wasOpen: boolean }) {
        toast.success('Collage saved')
        if (wasOpen) leave()
      },
    },
  }
}

/** `leave` returns to the screen before the editor. It does nothing if the user has already left the editor. */
function useLeave() {
  const navigate = useNavigate()
  const hasPrevious = useCanStepInHistory(-1)
  const mounted = useRef(true)
  useEffect(() => {
    mounted.current = true
    return () => {
      mounted.current = false
    }
  }, [])
  return {
    isOpen: () => mounted.current,
    leave() {
      if (!mounted.current) return
      if (hasPrevious) void navigate(-1)
      else void navigate('/')
    },
  }
}
