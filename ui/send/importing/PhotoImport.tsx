import { useEffect, useRef } from 'react'
import { useLocation } from 'react-router'
import { hostBridge } from '../../bridge'
import { useGo } from '../../window/history/navigation'
import { useStateOutlivingPage } from '../../window/history/useStateOutlivingPage'
import { useStoreActions, useStoreState } from '../../appStore'
import type { ImportRequest } from '../../collections/store/userCollections'
import { tvKeyOf } from '../../../shared/tvKeys'
import type { WindowTv } from '../../window/savedTvs'
import type { Destination } from '../sending/delivery'
import { trayPhotoFromFile } from '../collage/state/collagePictures'
import type { CollageEntryState } from '../collage/state/initialCollageEditorState'
import { ImageStaging } from './ImageStaging'
import { sendOrSaveImportedPhotos } from './sendOrSaveImportedPhotos'
import { pickPhotos } from './pickPhotos'
import { deleteTempCopies, toStagedFile, type StagedFile } from './stagedFiles'

interface Staged {
  files: StagedFile[]
  preferredCollectionId: string
  /**
   * The time at which the import began. It is the React key of the import screen, so that each import starts with a
   * fresh state.
   */
  at: number
  /**
   * True if the user has left the import screen to sign in. It opens again when the user has signed in, or leaves the
   * sign-in screen.
   */
  waitsForSignIn?: boolean
}

/**
 * Opens the import screen for photos from this computer. The Upload button, the File menu, dropped files and
 * collections request an import through `importRequest` in the store.
 */
export function PhotoImport() {
  const request = useStoreState((state) => state.userCollections.importRequest)
  const activeCollectionId = useStoreState((state) => state.userCollections.activeCollectionId)
  const isSignedIn = useStoreState((state) => state.auth.isAuthenticated)
  const isSigningIn = useLocation().pathname === '/auth' && !isSignedIn
  const requestPhotoImport = useStoreActions((actions) => actions.userCollections.requestPhotoImport)
  const [staged, setStaged] = useStateOutlivingPage<Staged | null>('import', null)
  const go = useGo()
  const seen = useRef(request?.at)

  useEffect(() => hostBridge.menu.onQuickUpload(() => requestPhotoImport()), [requestPhotoImport])

  const stage = async ({ collectionId, files, at }: ImportRequest) => {
    const chosen = files ?? (await pickPhotos())
    if (chosen.length === 0) return
    const added = chosen.map(({ path, name, isCopy }) => ({ ...toStagedFile(path, name), isCopy }))
    const preferredCollectionId = collectionId ?? activeCollectionId ?? ''
    // If the import screen is already open, the new photos are added to the photos in it. Replacing those photos would
    // lose them and the user's adjustments. That could even happen after "Send", because the screen stays open until
    // the TV has connected.
    setStaged((open) => {
      if (!open) return { files: added, preferredCollectionId, at }
      // A photo that is chosen again keeps its place, but is read again.
      const byPath = new Map([...open.files, ...added].map((file) => [file.path, file]))
      const files = [...byPath.values()]
      return { ...open, files, waitsForSignIn: false }
    })
  }
  useEffect(() => {
    if (!request || request.at === seen.current) return
    seen.current = request.at
    void stage(request)
  })

  const removeFile = (index: number) => {
    if (!staged) return
    deleteTempCopies([staged.files[index]!])
    const files = staged.files.toSpliced(index, 1)
    setStaged(files.length > 0 ? { ...staged, files } : null)
  }
  const closeAndDeleteOtherCopies = (files: readonly StagedFile[] = []) => {
    const used = new Set(files.map(({ path }) => path))
    deleteTempCopies(staged?.files.filter(({ path }) => !used.has(path)))
    setStaged(null)
  }
  const start = (destination: Destination, photos: StagedFile[]) => {
    void sendOrSaveImportedPhotos(destination, photos)
    closeAndDeleteOtherCopies(photos)
  }
  const combine = (files: StagedFile[], tv: WindowTv | null) => {
    const images = files.map(({ path, name }) => trayPhotoFromFile(path, name))
    const state: CollageEntryState = { images, spread: images.length === 1, tvKey: tvKeyOf(tv) }
    go('/collage', { state })
    closeAndDeleteOtherCopies(files)
  }
  if (!staged) return null
  return (
    <ImageStaging
      key={staged.at}
      isOpen={!(staged.waitsForSignIn && isSigningIn)}
      files={staged.files}
      preferredCollectionId={staged.preferredCollectionId}
      onRemoveFile={removeFile}
      onSelectAuto={start}
      onSelectCollage={combine}
      onClose={() => {
        deleteTempCopies(staged.files)
        setStaged(null)
      }}
      onSignIn={() => setStaged({ ...staged, waitsForSignIn: true })}
    />
  )
}
